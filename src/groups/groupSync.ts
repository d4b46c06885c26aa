import { currentSession } from '@/core/auth/session';
import { coalesced } from '@/core/coalesced';
import { memberNames, useChatsStore } from '@/messages/list/chatsStore';
import { messageRepository } from '@/messages/messageRepository';
import { databaseOf } from '@/messages/stored/databaseOf';
import { isLatest } from '@/messages/stored/messageTable';
import { type GroupEvent, type GroupEventType, groupEventToMessage } from './groupEvents';
import { groupRepository } from './groupRepository';
import type { GroupSettings } from './groupSettings';
import { onGroupChange } from './groupTopic';

/** After these, the person may have other rights than before. */
const RIGHTS_CHANGES: GroupEventType[] = [
  'settings_changed',
  'promoted',
  'demoted',
  'owner_changed',
  'removed',
  'left',
];

/**
 * Brings what has happened in a group since the last time into its chat, and gives it. How far this
 * device has come is kept with the account's messages.
 */
export async function syncGroupEvents(conversationId: string): Promise<GroupEvent[]> {
  const session = currentSession();
  if (!session || session.isDemo) return [];
  const database = await databaseOf(session);
  const key = `group_events:${conversationId}`;
  const seen = await database.first<{ value: string }>(
    'SELECT value FROM sync_state WHERE key = ?',
    [key],
  );
  const events = await groupRepository.fetchEvents(conversationId, seen?.value);
  const newest = events.at(-1);
  if (!newest) return [];

  const { conversations } = useChatsStore.getState();
  const names = memberNames(conversations.find(({ id }) => id === conversationId));
  await messageRepository.addNotices(
    session,
    conversationId,
    events.map((event) => groupEventToMessage(event, names, session.userId)),
  );
  await isLatest(database, key, newest.createdAt);
  return events;
}

/**
 * Brings into the chat of a group how this account has left it, and how it has come back. Gives the
 * function that ends it.
 */
export const followDepartures = (): (() => void) =>
  useChatsStore.subscribe(({ conversations }, { conversations: before }) => {
    if (conversations === before) return;
    const hadLeft = new Map(before.map(({ id, hasLeft }) => [id, hasLeft]));
    for (const { id, hasLeft, lastMessage } of conversations) {
      // At the app's start, the notice may be missing since the last time.
      const isNews = hadLeft.has(id)
        ? hadLeft.get(id) !== hasLeft
        : hasLeft && lastMessage?.messageType !== 'system';
      if (isNews) syncGroupEvents(id).catch(warnOfEvents);
    }
  });

/**
 * Keeps the history of a group and its settings up to date while its chat is on the screen. Gives
 * the function that ends it.
 */
export function followGroup(
  conversationId: string,
  onSettings: (settings: GroupSettings | null) => void,
): () => void {
  let hasSettings = false;
  let hasEnded = false;

  async function readSettings() {
    // After a failure the next change or connection tries again.
    hasSettings = false;
    const settings = await groupRepository.getSettings(conversationId);
    hasSettings = true;
    if (!hasEnded) onSettings(settings);
  }
  const refresh = coalesced(async () => {
    try {
      if (!hasSettings) await readSettings();
      const events = await syncGroupEvents(conversationId);
      if (events.some(({ eventType }) => RIGHTS_CHANGES.includes(eventType))) await readSettings();
    } catch (error) {
      warnOfEvents(error);
    }
  });

  void refresh();
  const stopListening = onGroupChange(conversationId, refresh);
  return () => {
    hasEnded = true;
    stopListening();
  };
}

const warnOfEvents = (error: unknown) =>
  console.warn('[Groups] event sync failed', (error as Error).message);
