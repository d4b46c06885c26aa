import type { Connection } from '@/platform/storage/database';

/** How far this device has synchronized something. Null before the first time. */
export async function readSyncState(connection: Connection, key: string): Promise<string | null> {
  const row = await connection.first<{ value: string }>(
    'SELECT value FROM sync_state WHERE key = ?',
    [key],
  );
  return row?.value ?? null;
}

export async function saveSyncState(
  connection: Connection,
  key: string,
  value: string,
): Promise<void> {
  await connection.run('REPLACE INTO sync_state (key, value) VALUES (?, ?)', [key, value]);
}
