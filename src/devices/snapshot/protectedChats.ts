import { useScreenProtectionStore, whenProtectionsLoaded } from '@/core/settings/screenProtection';
import type { Connection } from '@/platform/storage/database';

// Chats that are protected against screenshots are part of a snapshot. A new device cannot read the
// notice that turned the protection on, and the server doesn't know about it.

/** The protected chats that the account still has. */
export async function readProtectedChats(connection: Connection): Promise<string[]> {
  const { chats } = await loadedStore();
  const own = await connection.all<{ id: string }>('SELECT id FROM conversations_cache');
  return own.map(({ id }) => id).filter((id) => chats[id]);
}

/** Skips chats for which this device has read a notice itself, because the notice is newer. */
export async function adoptProtectedChats(connection: Connection, ids: string[]): Promise<void> {
  const { set } = await loadedStore();
  const untold = await connection.all<{ id: string }>(
    `SELECT chat.value AS id FROM json_each(?) AS chat
    WHERE NOT EXISTS (SELECT 1 FROM sync_state WHERE sync_state.key = 'screen:' || chat.value)`,
    [JSON.stringify(ids)],
  );
  for (const { id } of untold) set(id, true);
}

async function loadedStore() {
  await whenProtectionsLoaded();
  return useScreenProtectionStore.getState();
}
