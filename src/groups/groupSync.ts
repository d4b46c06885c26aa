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

/** Events that can change what the person may do in the group. */
const RIGHTS_CHANGES: GroupEventType[] = [
  'settings_changed',
  'promoted',
  'demoted',
  'owner_changed',
  'removed',
  'left',
];

/**
 * Adds the group's events since the last sync to its chat, and returns them. The time of the newest
 * event is stored in the account's database, next to the messages.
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
 * Adds a notice to a group's chat when this account has left, was removed or has come back. Returns
 * the function that stops it.
 */
export const followDepartures = (): (() => void) =>
  useChatsStore.subscribe(({ conversations }, { conversations: before }) => {
    if (conversations === before) return;
    const hadLeft = new Map(before.map(({ id, hasLeft }) => [id, hasLeft]));
    for (const { id, hasLeft, lastMessage } of conversations) {
      // At the app's start, the notice may be missing because the last sync failed.
      const isNews = hadLeft.has(id)
        ? hadLeft.get(id) !== hasLeft
        : hasLeft && lastMessage?.messageType !== 'system';
      if (isNews) syncGroupEvents(id).catch(warnOfEvents);
    }
  });

/**
 * Keeps a group's notices and settings up to date while its chat is on the screen. Returns the
 * function that stops it.
 */
export function followGroup(
  conversationId: string,
  onSettings: (settings: GroupSettings | null) => void,
): () => void {
  let hasSettings = false;
  let hasEnded = false;

  async function readSettings() {
    // If this fails, the next event or reconnect retries.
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
