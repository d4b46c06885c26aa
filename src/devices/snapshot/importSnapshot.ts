import { isSignedIn, type SessionSnapshot } from '@/core/auth/session';
import { DEFAULT_PRIVACY } from '@/core/settings/privacyRules';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { slices } from '@/core/slices';
import { memberNames, useChatsStore } from '@/messages/list/chatsStore';
import { messageReceiver } from '@/messages/receiving/messageReceiver';
import { databaseOf } from '@/messages/stored/databaseOf';
import type { Connection } from '@/platform/storage/database';
import { chatsOf, mergeTables } from './mergeTables';
import { adoptProtectedChats } from './protectedChats';
import type { TransferSnapshot } from './snapshotFormat';

const CACHE_KIB = 64 * 1024;
/** Other chats load their missing messages when they are opened. */
const MOST_CHATS_LOADED = 50;
const CHATS_AT_ONCE = 10;

/**
 * Adds a history to the data on this device, either all of it or nothing. Returns the number of
 * rows. Throws without the backend, which knows what has changed since the snapshot was made.
 * `onStored` runs before the last step, which takes long on a bad connection.
 */
export async function importSnapshot(
  session: SessionSnapshot,
  { tables, settings, createdAt, protectedChats = [], gaps = {} }: TransferSnapshot,
  onProgress?: (fraction: number) => void,
  onStored?: () => Promise<void>,
): Promise<number> {
  const { load } = useChatsStore.getState();
  // The backend's chats and timers are newer than those in the snapshot, so they must be stored
  // first.
  await load({ sync: false });
  let rows = 0;
  await messageReceiver.addHistory(session, chatsOf(tables), async (connection) => {
    const merged = await withLargeCache(connection, () =>
      mergeTables(connection, tables, gaps, onProgress),
    );
    rows = merged.rows;
    return merged.changes;
  });
  if (!isSignedIn(session.userId)) return rows;
  await onStored?.();
  if (settings) mergeSettings(settings);
  await adoptProtectedChats(await databaseOf(session), protectedChats);
  await loadWhatCameAfter(session, createdAt);
  if (!isSignedIn(session.userId)) return rows;
  await load();
  return rows;
}

/**
 * Ids are random. With the usual cache, nearly each row would read and write a page of their index.
 */
async function withLargeCache<Result>(connection: Connection, work: () => Promise<Result>) {
  const usual = await connection.first<{ cache_size: number }>('PRAGMA cache_size');
  await connection.execute(`PRAGMA cache_size = -${CACHE_KIB}`);
  try {
    return await work();
  } finally {
    await connection.execute(`PRAGMA cache_size = ${usual?.cache_size}`);
  }
}

/**
 * Loads placeholders for messages that were sent after the snapshot and before this device was
 * linked. They cannot be decrypted here, but the person may never have seen them and can request
 * them again.
 */
async function loadWhatCameAfter(session: SessionSnapshot, createdAt: string): Promise<void> {
  const { conversations } = useChatsStore.getState();
  const changed = conversations.filter(({ updatedAt }) => updatedAt > createdAt);
  for (const chats of slices(changed.slice(0, MOST_CHATS_LOADED), CHATS_AT_ONCE)) {
    if (!isSignedIn(session.userId)) return;
    await Promise.all(
      chats.map((chat) => messageReceiver.loadPage(session, chat.id, memberNames(chat))),
    );
  }
}

/** Leaves out the privacy settings, because the account has newer ones. */
function mergeSettings(settings: NonNullable<TransferSnapshot['settings']>): void {
  const current = new Map(Object.entries(useSettingsStore.getState()));
  const fitting = Object.entries(settings).filter(
    ([name, value]) => !(name in DEFAULT_PRIVACY) && typeof value === typeof current.get(name),
  );
  useSettingsStore.getState().set(Object.fromEntries(fitting));
}
