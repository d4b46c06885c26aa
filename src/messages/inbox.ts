import { currentSession, type SessionSnapshot } from '@/core/auth/session';
import { userChannel } from '@/core/userChannel';
import { loadSoon, showMarks, unarchiveWhereDue, useChatsStore } from './list/chatsStore';
import { messageRepository } from './messageRepository';
import { selfSync } from './ownDevices/selfSync';

const ASK_MS = 30_000;

/**
 * Keeps all chats up to date until the returned function is called. Realtime events only announce
 * that something is new, and this device then loads it.
 */
export function startInbox(): () => void {
  const { load, refreshLocal } = useChatsStore.getState();
  // Loads the chats regularly while there is no WebSocket. Some networks block WebSockets, and the
  // backend limits their number.
  let asking: ReturnType<typeof setInterval> | undefined;
  const stopAsking = () => {
    clearInterval(asking);
    asking = undefined;
  };
  const endings = [
    stopAsking,
    userChannel.onLost(() => {
      asking ??= setInterval(() => useChatsStore.getState().isOffline || load(), ASK_MS);
    }),
    userChannel.onJoin(() => {
      stopAsking();
      return load();
    }),
    userChannel.on('inbox.message', ({ conversation_id }) =>
      read((session) => readMessages(session, String(conversation_id))),
    ),
    userChannel.on('inbox.deleted', () =>
      read((session) => messageRepository.syncDeletions(session)),
    ),
    // A chat was added, removed or renamed.
    userChannel.on('chats.changed', () => load({ sync: false })),
    userChannel.on('self.sync', () => read((session) => selfSync.pull(session))),
    userChannel.on('prefs.changed', ({ conversation_id, pinned_at, archived_at }) =>
      showMarks(String(conversation_id), {
        pinnedAt: timeOf(pinned_at),
        archivedAt: timeOf(archived_at),
      }),
    ),
    messageRepository.onReceived(() => refreshLocal().then(unarchiveWhereDue)),
    selfSync.onReadsChanged(refreshLocal),
  ];
  void read((session) => messageRepository.readAfterUpdate(session));
  return () => {
    for (const end of endings) end();
  };
}

const timeOf = (value: unknown): string | null => (typeof value === 'string' ? value : null);

async function read(work: (session: SessionSnapshot) => Promise<unknown>): Promise<void> {
  const session = currentSession();
  if (!session) return;
  try {
    await work(session);
  } catch (error) {
    console.warn('[Inbox] could not load changes:', (error as Error).message);
    loadSoon();
  }
}

async function readMessages(session: SessionSnapshot, conversationId: string): Promise<void> {
  const { conversations, load } = useChatsStore.getState();
  if (!conversations.some(({ id }) => id === conversationId)) return load();
  await messageRepository.syncLatest(session, [conversationId]);
}
