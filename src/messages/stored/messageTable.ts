import { serverNow } from '@/core/serverClock';
import { databaseService } from '@/core/storage/databaseService';
import { END } from '@/core/storage/knownHistory';
import type { MessageRecord, MessageStatus, ServerMessageRow } from '@/core/storage/messageRecord';
import {
  IS_LIVE,
  MESSAGE_SELECT,
  type MessageRow,
  messageValues,
  rowToMessage,
  SAVE_MESSAGE,
} from '@/core/storage/messageRows';
import type { Connection, Database } from '@/platform/storage/database';

/**
 * Returns a page and one more message, which shows that there are older ones. Oldest first. Starts
 * at `since`, because messages may be missing before that.
 */
export async function readPage(
  connection: Connection,
  conversationId: string,
  limit: number,
  { before = '9', since = '' },
): Promise<MessageRecord[]> {
  const rows = await connection.all<MessageRow>(
    `${MESSAGE_SELECT}
    WHERE m.conversation_id = ? AND m.created_at < ? AND m.created_at >= ?
      AND ${IS_LIVE}
    ORDER BY m.created_at DESC
    LIMIT ?`,
    [conversationId, before, since, new Date(serverNow()).toISOString(), limit + 1],
  );
  return rows.map(rowToMessage).reverse();
}

export interface NewerPage {
  /** Oldest first. */
  messages: MessageRecord[];
  hasNewer: boolean;
}

/** The messages from a time on. Ends at `until`, because messages may be missing after that. */
export async function readPageFrom(
  connection: Connection,
  conversationId: string,
  from: string,
  limit: number,
  until = END,
): Promise<NewerPage> {
  const rows = await connection.all<MessageRow>(
    `${MESSAGE_SELECT}
    WHERE m.conversation_id = ? AND m.created_at >= ? AND m.created_at <= ?
      AND ${IS_LIVE}
    ORDER BY m.created_at
    LIMIT ?`,
    [conversationId, from, until, new Date(serverNow()).toISOString(), limit + 1],
  );
  return {
    messages: rows.slice(0, limit).map(rowToMessage),
    hasNewer: rows.length > limit || until !== END,
  };
}

/** Own messages that are being sent, with the oldest first. */
export async function readSending(connection: Connection): Promise<MessageRecord[]> {
  const rows = await connection.all<MessageRow>(
    `${MESSAGE_SELECT} WHERE m.status = 'sending' ORDER BY m.created_at`,
  );
  return rows.map(rowToMessage);
}

export async function saveMessage(connection: Connection, message: MessageRecord): Promise<void> {
  await connection.run(SAVE_MESSAGE, messageValues(message));
}

export async function saveMessages(
  connection: Connection,
  messages: MessageRecord[],
): Promise<void> {
  if (messages.length > 0) await connection.runMany(SAVE_MESSAGE, messages.map(messageValues));
}

/** Updates the quote in all replies to the message. */
export async function updateQuotes(
  connection: Connection,
  { id, conversationId }: MessageRecord,
  quote: string | null,
): Promise<void> {
  await connection.run(
    `UPDATE messages SET reply_preview = ?
    WHERE reply_to_id = ? AND +conversation_id = ? AND deleted_at IS NULL AND revoked_at IS NULL`,
    [quote, id, conversationId],
  );
}

/**
 * Removes the quote if its message was deleted after the person chose it, for example during an
 * upload.
 */
export async function forgetGoneQuote(
  database: Database,
  { id, replyToMessageId }: MessageRecord,
): Promise<void> {
  const count = await database.run(
    `UPDATE messages SET reply_preview = NULL
    WHERE id = ? AND NOT EXISTS (
      SELECT 1 FROM messages WHERE id = ? AND deleted_at IS NULL AND revoked_at IS NULL
    )`,
    [id, replyToMessageId],
  );
  if (count > 0) await databaseService.emptyLog();
}

/**
 * Stores that the server has the message. From now on, the server's times apply, also for the
 * expiry.
 */
export async function confirmSent(
  connection: Connection,
  id: string,
  row: Pick<ServerMessageRow, 'created_at' | 'expires_at'>,
  status: MessageStatus = 'sent',
): Promise<void> {
  await connection.run(
    `UPDATE messages SET status = ?, created_at = ?, expires_at = ?
    WHERE id = ? AND status IN ('sending', 'failed')`,
    [status, row.created_at, row.expires_at, id],
  );
}

/**
 * Removes the content of a message that was deleted for everyone. Its row keeps its place in the
 * chat.
 */
export async function revoke(connection: Connection, id: string, at: string): Promise<void> {
  await connection.run(
    `UPDATE messages SET revoked_at = coalesce(revoked_at, ?), content = NULL, media_json = NULL,
      reply_preview = NULL, reactions_json = NULL, edited_at = NULL, ext_json = NULL
    WHERE id = ?`,
    [at, id],
  );
  await connection.run('DELETE FROM message_edits WHERE target_id = ?', [id]);
  await connection.run('DELETE FROM message_stars WHERE message_id = ?', [id]);
  await connection.run('DELETE FROM message_updates WHERE target_id = ?', [id]);
}

export async function setStatus(
  connection: Connection,
  id: string,
  from: MessageStatus,
  to: MessageStatus,
): Promise<void> {
  await connection.run('UPDATE messages SET status = ? WHERE id = ? AND status = ?', [
    to,
    id,
    from,
  ]);
}

/**
 * Marks messages up to the latest read mark as read, even if they arrived after it. Returns their
 * number.
 */
export const markRead = (connection: Connection, conversationIds: string[]): Promise<number> =>
  connection.run(
    `UPDATE messages SET is_read = 1 WHERE rowid IN (
      SELECT m.rowid FROM json_each(?) AS chat
      CROSS JOIN sync_state mark ON mark.key = 'read:' || chat.value
      CROSS JOIN messages m INDEXED BY idx_messages_unread
        ON m.conversation_id = chat.value AND m.is_read = 0 AND m.created_at <= mark.value
    )`,
    [JSON.stringify(conversationIds)],
  );

/**
 * Returns whether this time is later than the last one stored under the key, and stores it if so.
 * The latest setting wins this way, in whichever order the rows arrive.
 */
export async function isLatest(connection: Connection, key: string, at: string): Promise<boolean> {
  const changes = await connection.run(
    `INSERT INTO sync_state (key, value) VALUES (?, ?)
    ON CONFLICT (key) DO UPDATE SET value = excluded.value WHERE excluded.value > value`,
    [key, at],
  );
  return changes > 0;
}
