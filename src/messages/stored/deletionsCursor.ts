import type { Connection } from '@/platform/storage/database';
import type { ToldTimer } from './chatTimer';

/** Until when this device has heard of everything that was deleted for everyone. */
export const DELETIONS_CURSOR = 'deletions_cursor';

/** The chats into which the person has come since they were told last. */
const ENTERED = `
  WITH told AS (
    SELECT value ->> 'conversationId' AS chat, value ->> 'joinedAt' AS joined_at FROM json_each(?)
  ), entered AS (
    SELECT 'joined:' || chat AS key, chat, joined_at FROM told
    WHERE NOT EXISTS (SELECT 1 FROM sync_state WHERE key = 'joined:' || chat AND value = joined_at)
  )
`;

/**
 * Nobody tells a person what is deleted in a group while they are out of it. True when they are back
 * in one: then this device has to read all deletions again.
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
