import type { Connection } from '@/platform/storage/database';
import type { ToldTimer } from './chatTimer';

/** Until when this device has heard of everything that was deleted for everyone. */
export const DELETIONS_CURSOR = 'deletions_cursor';

const TOLD = `
  WITH told AS (
    SELECT 'joined:' || (value ->> 'conversationId') AS key, value ->> 'conversationId' AS chat,
      value ->> 'joinedAt' AS joined_at
    FROM json_each(?)
  )
`;

/**
 * Nobody tells a person what is deleted in a group while they are out of it. True when they are back
 * in one: then this device has to read all deletions again.
 */
export async function noticeReturn(connection: Connection, chats: ToldTimer[]): Promise<boolean> {
  const told = [JSON.stringify(chats)];
  const returned = await connection.first(
    `${TOLD} SELECT 1 FROM told
    WHERE NOT EXISTS (SELECT 1 FROM sync_state WHERE key = told.key AND value = joined_at)
      AND EXISTS (SELECT 1 FROM messages WHERE conversation_id = chat AND created_at < joined_at)
    LIMIT 1`,
    told,
  );
  if (returned) await connection.run('DELETE FROM sync_state WHERE key = ?', [DELETIONS_CURSOR]);
  await connection.run(`${TOLD} REPLACE INTO sync_state SELECT key, joined_at FROM told`, told);
  return returned !== null;
}
