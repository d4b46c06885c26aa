/*
 * Runs read queries on the open account database and turns rows into messages, media or times.
 * Each public method hands its work to `#guard`, which lends it a connection and replaces a
 * failure with the fallback of that method. Search has a second safety net inside: a failed
 * full-text query is repeated with LIKE before the guard sees any error. Expiry is judged by the
 * server's clock, not the device's.
 */
import { serverNow } from '@/core/serverClock';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import { databaseService } from '@/core/storage/databaseService';
import { readSpan } from '@/core/storage/knownHistory';
import type { MessageMedia, MessageRecord } from '@/core/storage/messageRecord';
import { IS_LIVE, MESSAGE_SELECT, type MessageRow, rowToMessage } from '@/core/storage/messageRows';
import type { Connection, Value } from '@/platform/storage/database';
import type { MessageEdit } from '../rules/editRules';
import { buildSearchSql, type SearchOptions } from '../search/searchQuery';
import { readEdits } from './applyEdits';
import { type NewerPage, readPage, readPageFrom } from './messageTable';

/**
 * Each failed call returns this same object, so callers must not change its array.
 */
const NOTHING: NewerPage = { messages: [], hasNewer: false };

/**
 * Reads stored messages for lists and screens. Like `databaseService`, it returns a fallback
 * instead of throwing.
 */
export class MessagingStore {
  /** The edits of a message, with the oldest first. */
  getEdits(targetId: string): Promise<MessageEdit[]> {
    return this.#guard('getEdits', [], (database) => readEdits(database, targetId));
  }

  /** The starred messages of one conversation or of all, newest first. */
  getStarredMessages(conversationId?: string, limit = 500): Promise<MessageRecord[]> {
    // The values must follow the order of the placeholders in the text: the time inside `IS_LIVE`,
    // then the conversation if there is one, then the limit.
    return this.#guard('getStarredMessages', [], (database) =>
      readMessages(
        database,
        `${MESSAGE_SELECT}
        WHERE s.starred = 1 AND m.revoked_at IS NULL AND ${IS_LIVE}
          ${conversationId ? 'AND s.conversation_id = ?' : ''}
        ORDER BY m.created_at DESC
        LIMIT ?`,
        [now(), ...(conversationId ? [conversationId] : []), limit],
      ),
    );
  }

  /** The messages that a search finds, with the newest first. */
  search(query: string, { conversationId, limit = 100 }: SearchOptions = {}) {
    return this.#guard('search', [], async (database) => {
      const find = async (fts: boolean) => {
        const options = { conversationId, limit, nowIso: now(), fts };
        const statement = buildSearchSql(query, options);
        return statement ? readMessages(database, statement.sql, statement.params) : [];
      };
      // A database without the index goes straight to LIKE, which saves a query that is bound to
      // fail and its warning.
      if (!database.isFtsAvailable) return find(false);
      try {
        // The `await` matters: without it, a rejected query would skip this `catch`, and the guard
        // would return an empty list instead of trying LIKE.
        return await find(true);
      } catch (error) {
        const { message } = error as Error;
        console.warn('[messagingStore] FTS query failed, using LIKE:', message);
        return find(false);
      }
    });
  }

  /** Messages around a time, up to the next gap on both sides. */
  getMessagesAround(conversationId: string, at: string, before = 20, after = 2000) {
    return this.#guard('getMessagesAround', NOTHING, async (database): Promise<NewerPage> => {
      // Both pages stay within this span, since messages may be missing beyond it.
      const { since, until } = await readSpan(database, conversationId, at);
      const older = await readPage(database, conversationId, before, { before: at, since });
      const newer = await readPageFrom(database, conversationId, at, after, until);
      // `readPage` returns one extra older message, which is cut off here: with `before` = 3 it
      // may return '21' to '24', and '22' to '24' remain. The message at `at` itself comes only
      // from the newer page, so it isn't doubled.
      return { ...newer, messages: [...older.slice(-before), ...newer.messages] };
    });
  }

  /** The attachments of a conversation, or of all expired messages. */
  getMedia(conversationId?: string): Promise<MessageMedia[]> {
    return this.#guard('getMedia', [], async (database) => {
      // Without a conversation, the value is the current time. Messages that never expire are left
      // out then, because a comparison with NULL is not true.
      const rows = await database.all<{ json: string }>(
        `SELECT media_json AS json FROM messages
        WHERE ${conversationId ? 'conversation_id = ?' : 'expires_at <= ?'} AND media_json IS NOT NULL`,
        [conversationId ?? now()],
      );
      return rows.map(({ json }) => JSON.parse(json));
    });
  }

  /** When the last message from others was sent, by conversation. */
  getLastIncomingTimes(): Promise<Map<string, string>> {
    return this.#guard('getLastIncomingTimes', new Map(), async (database) => {
      // Conversations without a message from others get no entry in the map, rather than one with
      // null.
      const rows = await database.all<{ id: string; at: string }>(
        `SELECT id, at FROM (
          SELECT id, (
            SELECT created_at FROM messages
            WHERE conversation_id = c.id AND is_own = 0 AND deleted_at IS NULL
              AND message_type <> 'system'
            ORDER BY created_at DESC
            LIMIT 1
          ) AS at
          FROM conversations_cache c
        ) WHERE at IS NOT NULL`,
      );
      return new Map(rows.map(({ id, at }) => [id, at]));
    });
  }

  async #guard<T>(
    operation: string,
    fallback: T,
    work: (database: AccountDatabase) => Promise<T>,
  ): Promise<T> {
    // A closed database is an expected state, for example after signing out, so it gives the
    // fallback without a warning.
    if (!databaseService.isOpen) return fallback;
    try {
      // Awaited here so that a rejection of `work` ends in the `catch` below and not at the
      // caller.
      return await databaseService.withConnection(work);
    } catch (error) {
      console.warn(`[messagingStore] ${operation} failed:`, error);
      return fallback;
    }
  }
}

export const messagingStore = new MessagingStore();

/**
 * This UTC format has a fixed width for present-day dates, so comparing such times as text in SQL
 * also compares them in time.
 */
const now = () => new Date(serverNow()).toISOString();

/** @param sql begins with `MESSAGE_SELECT` */
async function readMessages(
  connection: Connection,
  sql: string,
  values: Value[],
): Promise<MessageRecord[]> {
  return (await connection.all<MessageRow>(sql, values)).map(rowToMessage);
}
