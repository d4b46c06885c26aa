import type { SessionSnapshot } from '@/core/auth/session';
import { supabase } from '@/core/backend';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import { beginKnownHistory, readKnownTimes } from '@/core/storage/knownHistory';
import { readSyncState, saveSyncState } from '../stored/syncState';

/**
 * The times up to which these conversations are loaded, by id. A conversation that is new here
 * starts at the time when this device was linked.
 */
export async function readMarks(
  database: AccountDatabase,
  session: SessionSnapshot,
  conversationIds: string[],
): Promise<Record<string, string>> {
  const marks = await readKnownTimes(database, conversationIds);
  const unknown = conversationIds.filter((id) => !marks.has(id));
  if (unknown.length === 0) return Object.fromEntries(marks);

  const linkedAt = await readLinkedAt(database, session);
  await database.transaction(async (connection) => {
    for (const id of unknown) await beginKnownHistory(connection, id, linkedAt);
  });
  return readMarks(database, session, conversationIds);
}

/** When this device was linked. Older messages were not encrypted for it. */
export async function readLinkedAt(
  database: AccountDatabase,
  { deviceId }: SessionSnapshot,
): Promise<string> {
  const key = `linked_at:${deviceId}`;
  const known = await readSyncState(database, key);
  if (known) return known;
  const { data } = await supabase
    .from('devices')
    .select('created_at')
    .eq('id', deviceId)
    .maybeSingle()
    .throwOnError();
  // Another device has logged this one out.
  if (!data) throw new Error('Not signed in');
  await saveSyncState(database, key, data.created_at);
  return data.created_at;
}
