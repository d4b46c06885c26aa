import type { Connection } from '@/platform/storage/database';
import type { ToldTimer } from './chatTimer';

/** Key for the time up to which this device knows all messages that were deleted for everyone. */
export const DELETIONS_CURSOR = 'deletions_cursor';

/** The chats that the person has joined since the last call of `noticeReturn`. */
const ENTERED = `
  WITH told AS (
    SELECT value ->> 'conversationId' AS chat, value ->> 'joinedAt' AS joined_at FROM json_each(?)
  ), entered AS (
    SELECT 'joined:' || chat AS key, chat, joined_at FROM told
    WHERE NOT EXISTS (SELECT 1 FROM sync_state WHERE key = 'joined:' || chat AND value = joined_at)
  )
`;

/**
 * The backend doesn't report deletions in a group to people who are out of it. Returns true when
 * the person is back in one, because this device must then load all deletions again.
 */
export async function noticeReturn(connection: Connection, chats: ToldTimer[]): Promise<boolean> {
  const told = [JSON.stringify(chats)];
  const returned = await connection.first(
    `${ENTERED} SELECT 1 FROM entered
    WHERE EXISTS (SELECT 1 FROM messages WHERE conversation_id = chat AND created_at < joined_at)
    LIMIT 1`,
    told,
  );
  if (returned) await connection.run('DELETE FROM sync_state WHERE key = ?', [DELETIONS_CURSOR]);
  await connection.run(
    `${ENTERED} REPLACE INTO sync_state (key, value) SELECT key, joined_at FROM entered`,
    told,
  );
  return returned !== null;
}
