import { isServerTimeKnown, serverNow } from '@/core/serverClock';
import type { Connection, Value } from '@/platform/storage/database';
import { type AccountDatabase, databaseNameOf, openAccountDatabase } from './accountDatabase';
import type { CallLogEntry } from './callLogEntry';
import type { ConversationRecord } from './conversationRecord';
import { replaceIfDamaged } from './damagedDatabase';
import { clearKnownHistory } from './knownHistory';
import type { MessageExt } from './messageExt';
import type { MessageRecord, MessageStatus, MessageType, Reaction } from './messageRecord';
import {
  IS_LIVE,
  MESSAGE_SELECT,
  type MessageRow,
  messageValues,
  readMessage,
  rowToMessage,
  SAVE_MESSAGE,
} from './messageRows';
import { createSearchIndex, dropSearchIndex } from './searchIndex';

type LastMessages = Map<string, MessageRecord>;

/** The unread messages of a conversation. */
export interface Unread {
  /** Id of the oldest one. */
  firstId: string;
  /** When the oldest one was sent. */
  since: string;
  count: number;
}

export const SAVE_TIMER =
  'REPLACE INTO conversation_settings (conversation_id, timer_seconds) VALUES (?, ?)';

/**
 * The database of the signed-in account. Reads and writes never throw. A failure is logged, and the
 * result is that of an empty database. `withConnection` and `clearAllData` do throw.
 */
export class DatabaseService {
  #current: { userId: string; database: Promise<AccountDatabase> } | null = null;
  #closed = Promise.resolve();
  /** Why the last opening failed. */
  #failure: unknown;

  /** Opens the database in the background. Calls that are made before it is open wait for it. */
  open(userId: string): void {
    if (this.#current?.userId === userId) return;
    const database = this.close().then(() => openAccountDatabase(userId));
    const current = { userId, database };
    this.#current = current;
    this.#failure = undefined;
    database.then(
      // The app may have been killed after a deletion, but before the log was emptied.
      () => this.emptyLog(),
      (error) => {
        console.warn('[DatabaseService] open failed:', error);
        this.#failure = error;
        // Lets the next call of `open` retry.
        if (this.#current === current) this.#current = null;
      },
    );
  }

  /** Marks the database as closed at once. Earlier calls are still finished. */
  close(): Promise<void> {
    const closing = this.#current?.database;
    this.#current = null;
    // A database that could not be opened doesn't have to be closed.
    if (closing) this.#closed = closing.then((database) => database.close()).catch(() => {});
    return this.#closed;
  }

  /**
   * Call this after the open database has reported its damage through `damaged`. Afterwards no
   * database is open, and the app has to restart.
   */
  async replaceDamaged(): Promise<void> {
    const { userId } = this;
    await this.close();
    if (userId) await replaceIfDamaged(userId, databaseNameOf(userId));
  }

  get isOpen(): boolean {
    return this.#current !== null;
  }

  /** Id of the user whose database is open. */
  get userId(): string | undefined {
    return this.#current?.userId;
  }

  db(): Promise<AccountDatabase> {
    const notOpened = () => new Error('[DatabaseService] not opened', { cause: this.#failure });
    return this.#current?.database ?? Promise.reject(notOpened());
  }

  /** Runs the caller's own statements, and throws if they fail. */
  async withConnection<T>(work: (database: AccountDatabase) => Promise<T>): Promise<T> {
    return work(await this.db());
  }

  async safe<T>(
    operation: string,
    fallback: T,
    work: (database: AccountDatabase) => Promise<T>,
  ): Promise<T> {
    try {
      return await this.withConnection(work);
    } catch (error) {
      console.warn(`[DatabaseService] ${operation} failed:`, error);
      return fallback;
    }
  }

  /** Stores a message, or replaces the one with its id. */
  saveMessage(message: MessageRecord): Promise<void> {
    return this.#run('saveMessage', SAVE_MESSAGE, messageValues(message));
  }

  /** Stores all of these messages, or none if one of them fails. */
  saveMessages(messages: MessageRecord[]): Promise<void> {
    return this.#transaction('saveMessages', undefined, (connection) =>
      connection.runMany(SAVE_MESSAGE, messages.map(messageValues)),
    );
  }

  /** Also finds messages that are deleted or have expired. */
  getMessage(id: string): Promise<MessageRecord | null> {
    return this.safe('getMessage', null, (database) => readMessage(database, id));
  }

  /** The newest messages, or the newest before a time. Sorted from the oldest to the newest. */
  getMessages(conversationId: string, limit = 50, before = END_OF_TIME): Promise<MessageRecord[]> {
    return this.safe('getMessages', [], async (database) => {
      const rows = await database.all<MessageRow>(
        `${MESSAGE_SELECT}
        WHERE m.conversation_id = ? AND m.created_at < ?
          AND ${IS_LIVE}
        ORDER BY m.created_at DESC
        LIMIT ?`,
        [conversationId, before, now(), limit],
      );
      return rows.map(rowToMessage).reverse();
    });
  }

  /** Messages of one type in all conversations, newest first. */
  getMessagesByType(type: MessageType, limit = 200): Promise<MessageRecord[]> {
    return this.safe('getMessagesByType', [], async (database) => {
      const rows = await database.all<MessageRow>(
        `SELECT * FROM messages m
        WHERE message_type = ? AND ${IS_LIVE}
        ORDER BY created_at DESC
        LIMIT ?`,
        [type, now(), limit],
      );
      return rows.map(rowToMessage);
    });
  }

  /** Messages that could not be read, newest first, of one conversation or of all. */
  getUnavailableMessages(conversationId?: string, limit = 1000): Promise<MessageRecord[]> {
    return this.safe('getUnavailableMessages', [], async (database) => {
      const rows = await database.all<MessageRow>(
        `${MESSAGE_SELECT}
        WHERE m.message_type = 'unavailable' AND m.deleted_at IS NULL AND m.revoked_at IS NULL
          ${conversationId ? 'AND m.conversation_id = ?' : ''}
        ORDER BY m.created_at DESC
        LIMIT ?`,
        conversationId ? [conversationId, limit] : [limit],
      );
      return rows.map(rowToMessage);
    });
  }

  /** The newest message of each conversation, by conversation id. Null means "not known". */
  getLastMessages(): Promise<LastMessages | null> {
    return this.safe<LastMessages | null>('getLastMessages', null, async (database) => {
      // Steps through the index from conversation to conversation, instead of reading every
      // message.
      const rows = await database.all<MessageRow>(
        `WITH RECURSIVE conversations (id) AS (
          SELECT min(conversation_id) FROM messages
          UNION ALL
          SELECT (SELECT min(conversation_id) FROM messages WHERE conversation_id > c.id)
          FROM conversations c WHERE c.id IS NOT NULL
        )
        SELECT last.* FROM conversations c JOIN messages last ON last.rowid = (
          SELECT m.rowid FROM messages m
          WHERE conversation_id = c.id AND ${IS_LIVE}
          ORDER BY created_at DESC
          LIMIT 1
        )`,
        [now()],
      );
      return new Map(rows.map((row) => [row.conversation_id, rowToMessage(row)]));
    });
  }

  /** The number of unread messages from others, by conversation id. */
  getUnreadCounts(): Promise<Map<string, number>> {
    return this.safe('getUnreadCounts', new Map(), async (database) => {
      const rows = await database.all<{ id: string; unread: number }>(
        `SELECT conversation_id AS id, count(*) AS unread FROM messages m
        WHERE ${IS_UNREAD}
        GROUP BY conversation_id`,
        [now()],
      );
      return new Map(rows.map(({ id, unread }) => [id, unread]));
    });
  }

  /**
   * Ids of the attachments of all messages. Null means "not known", and then no cache must be
   * cleared.
   */
  getLiveMediaIds(): Promise<Set<string> | null> {
    return this.safe<Set<string> | null>('getLiveMediaIds', null, async (database) => {
      const rows = await database.all<{ id: unknown }>(
        `SELECT DISTINCT iif(json_valid(media_json), media_json ->> '$.mediaId', NULL) AS id
        FROM messages WHERE media_json IS NOT NULL AND deleted_at IS NULL`,
      );
      return new Set(rows.map(({ id }) => id).filter((id) => typeof id === 'string'));
    });
  }

  updateMessageMedia(id: string, media: NonNullable<MessageRecord['media']>): Promise<void> {
    const sql = 'UPDATE messages SET media_json = ? WHERE id = ?';
    return this.#run('updateMessageMedia', sql, [JSON.stringify(media), id]);
  }

  // The next three methods and `setDisappearingTimer` change only this device's database. When
  // people change a message or a timer, call `react`, `sendControl` or `setDisappearingTimer` of
  // `messageRepository`, which inform all devices.

  updateMessageStatus(id: string, status: MessageStatus): Promise<void> {
    const sql = 'UPDATE messages SET status = ? WHERE id = ?';
    return this.#run('updateMessageStatus', sql, [status, id]);
  }

  updateMessageExt(id: string, ext: MessageExt): Promise<void> {
    const sql = 'UPDATE messages SET ext_json = ? WHERE id = ?';
    return this.#run('updateMessageExt', sql, [JSON.stringify(ext), id]);
  }

  setReactions(id: string, reactions: Reaction[]): Promise<void> {
    const sql = 'UPDATE messages SET reactions_json = ? WHERE id = ?';
    const json = reactions.length > 0 ? JSON.stringify(reactions) : null;
    return this.#run('setReactions', sql, [json, id]);
  }

  /**
   * Marks the conversation as read. Returns the time of its newest message, up to which it is now
   * read.
   */
  markConversationRead(conversationId: string): Promise<string | null> {
    return this.#transaction('markConversationRead', null, async (connection) => {
      await connection.run(MARK_READ, [conversationId]);
      const newest = await connection.first<{ at: string | null }>(
        'SELECT max(created_at) AS at FROM messages WHERE conversation_id = ?',
        [conversationId],
      );
      return newest?.at ?? null;
    });
  }

  /** Marks the conversation as read, and returns what was unread until then. */
  takeUnread(conversationId: string): Promise<Unread | null> {
    return this.#transaction('takeUnread', null, async (connection) => {
      // Beside `min`, SQLite takes the other columns from the row with the lowest value.
      const unread = await connection.first<Unread>(
        `SELECT id AS firstId, min(created_at) AS since, count(*) AS count FROM messages m
        WHERE ${IS_UNREAD} AND conversation_id = ?`,
        [now(), conversationId],
      );
      await connection.run(MARK_READ, [conversationId]);
      return unread?.count ? unread : null;
    });
  }

  /**
   * Deletes a message on this device only. Its row stays, so that the message is not loaded again.
   */
  async markMessageDeleted(id: string): Promise<void> {
    await this.#transaction('markMessageDeleted', undefined, async (connection) => {
      await connection.run(`${HIDE_MESSAGES} WHERE id = ?`, [now(), id]);
      await connection.run('DELETE FROM message_edits WHERE target_id = ?', [id]);
    });
    await this.emptyLog();
  }

  /** Deletes the conversation's messages on this device. They are not loaded again. */
  async clearConversation(conversationId: string): Promise<void> {
    await this.#transaction('clearConversation', undefined, async (connection) => {
      await clearKnownHistory(connection, conversationId);
      for (const table of ['message_edits', 'message_stars', 'message_updates', 'newer_payloads'])
        await connection.run(`DELETE FROM ${table} WHERE conversation_id = ?`, [conversationId]);
      // Keep the rows of own messages that were not yet read back from the backend. Otherwise, they
      // would be loaded again, without their text.
      await connection.run(
        `DELETE FROM messages WHERE conversation_id = ?1 AND NOT (
          is_own = 1 AND status NOT IN ('sending', 'failed') AND created_at > coalesce(
            (SELECT cleared_at FROM known_history WHERE conversation_id = ?1), '9'
          )
        )`,
        [conversationId],
      );
      await connection.run(`${HIDE_MESSAGES} WHERE conversation_id = ?`, [now(), conversationId]);
      // A group that was left is kept only for its messages, so it is removed with them.
      await connection.run(
        "DELETE FROM conversations_cache WHERE id = ? AND json ->> '$.hasLeft'",
        [conversationId],
      );
    });
    await this.emptyLog();
  }

  /**
   * Returns how many expired messages were deleted. Deletes none before the backend has reported
   * its time, because a wrong clock would delete messages too early. The demo has no backend and
   * uses the device's clock.
   */
  async purgeExpired({ isDemo = false } = {}): Promise<number> {
    if (!isServerTimeKnown() && !isDemo) return 0;
    const count = await this.#transaction('purgeExpired', 0, async (connection) => {
      const at = now();
      // Edits contain the message's text, too.
      await connection.run(
        `DELETE FROM message_edits
        WHERE target_id IN (SELECT id FROM messages WHERE expires_at <= ?)`,
        [at],
      );
      await connection.run('DELETE FROM newer_payloads WHERE expires_at <= ?', [at]);
      return connection.run('DELETE FROM messages WHERE expires_at <= ?', [at]);
    });
    if (count > 0) await this.emptyLog();
    return count;
  }

  /**
   * Call this after a deletion was stored. The log beside the database still contains the old
   * pages, until later writes replace them.
   */
  async emptyLog(): Promise<void> {
    // Closing the database empties the log, too.
    if (this.isOpen) await this.safe('emptyLog', undefined, ({ execute }) => execute(EMPTY_LOG));
  }

  /** The time when the next message disappears. */
  getNextExpiry(): Promise<string | null> {
    return this.safe('getNextExpiry', null, async (database) => {
      const sql = 'SELECT min(expires_at) AS at FROM messages WHERE expires_at > ?';
      const next = await database.first<{ at: string | null }>(sql, [now()]);
      return next?.at ?? null;
    });
  }

  /**
   * Replaces the whole cache. Last messages and unread counts are left out, because they are
   * computed from this device's messages when the cache is read.
   */
  saveConversations(conversations: ConversationRecord[]): Promise<void> {
    return this.#transaction('saveConversations', undefined, async (connection) => {
      await connection.run('DELETE FROM conversations_cache');
      await connection.runMany(
        'INSERT INTO conversations_cache (id, json, updated_at) VALUES (?, ?, ?)',
        conversations.map(({ lastMessage: _, ...conversation }) => [
          conversation.id,
          JSON.stringify({ ...conversation, unreadCount: 0 }),
          conversation.updatedAt,
        ]),
      );
    });
  }

  /**
   * Null means "not known". Some conversations are stored only here, so a failure must not look
   * like an empty list.
   */
  getCachedConversations(): Promise<ConversationRecord[] | null> {
    return this.safe<ConversationRecord[] | null>(
      'getCachedConversations',
      null,
      async (database) => {
        const rows = await database.all<{ json: string }>(
          'SELECT json FROM conversations_cache WHERE json_valid(json) ORDER BY updated_at DESC',
        );
        return rows.map(({ json }) => JSON.parse(json));
      },
    );
  }

  getVerifiedSafetyNumber(userId: string): Promise<string | null> {
    return this.safe('getVerifiedSafetyNumber', null, async (database) => {
      const row = await database.first<{ verified_number: string }>(
        'SELECT verified_number FROM safety_numbers WHERE user_id = ?',
        [userId],
      );
      return row?.verified_number ?? null;
    });
  }

  /** Null means that the number is no longer verified. */
  setVerifiedSafetyNumber(userId: string, number: string | null): Promise<void> {
    return number === null
      ? this.#run('setVerifiedSafetyNumber', 'DELETE FROM safety_numbers WHERE user_id = ?', [
          userId,
        ])
      : this.#run(
          'setVerifiedSafetyNumber',
          'REPLACE INTO safety_numbers (user_id, verified_number, verified_at) VALUES (?, ?, ?)',
          [userId, number, now()],
        );
  }

  /** In seconds. 0 if messages don't disappear. */
  getDisappearingTimer(conversationId: string): Promise<number> {
    return this.safe('getDisappearingTimer', 0, async (database) => {
      const row = await database.first<{ timer_seconds: number }>(
        'SELECT timer_seconds FROM conversation_settings WHERE conversation_id = ?',
        [conversationId],
      );
      return row?.timer_seconds ?? 0;
    });
  }

  /** Changes only this device's database, see `updateMessageStatus`. */
  setDisappearingTimer(conversationId: string, seconds: number): Promise<void> {
    return this.#run('setDisappearingTimer', SAVE_TIMER, [conversationId, seconds]);
  }

  addCallLog(entry: CallLogEntry): Promise<void> {
    return this.#run(
      'addCallLog',
      `REPLACE INTO call_logs (id, peer_id, peer_name, call_type, direction, duration, created_at)
      VALUES (?, ?, ?, ?, ?, ?, ?)`,
      [
        entry.id,
        entry.peerId,
        entry.peerName,
        entry.callType,
        entry.direction,
        entry.duration,
        entry.createdAt,
      ],
    );
  }

  getCallLogs(limit = 50): Promise<CallLogEntry[]> {
    return this.safe('getCallLogs', [], (database) =>
      database.all<CallLogEntry>(
        `SELECT id, peer_id AS peerId, peer_name AS peerName, call_type AS callType, direction,
          duration, created_at AS createdAt
        FROM call_logs ORDER BY created_at DESC LIMIT ?`,
        [limit],
      ),
    );
  }

  /** Throws if any data is left, because the person was promised that everything is erased. */
  clearAllData(): Promise<void> {
    return this.withConnection(async (database) => {
      await database.transaction(async (connection) => {
        // Drop the search index first, because removing its words one by one would take minutes.
        await dropSearchIndex(connection);
        const tables = await connection.all<{ name: string }>(
          "SELECT name FROM sqlite_master WHERE type = 'table'",
        );
        for (const { name } of tables) await connection.run(`DELETE FROM "${name}"`);
        await createSearchIndex(connection);
      });
      await database.execute(EMPTY_LOG);
    });
  }

  #run(operation: string, sql: string, values: Value[]): Promise<void> {
    return this.safe(operation, undefined, async (database) => {
      await database.run(sql, values);
    });
  }

  #transaction<T>(
    operation: string,
    fallback: T,
    work: (connection: Connection) => Promise<T>,
  ): Promise<T> {
    return this.safe(operation, fallback, (database) => database.transaction(work));
  }
}

export const databaseService = new DatabaseService();

const EMPTY_LOG = 'PRAGMA wal_checkpoint(TRUNCATE)';

/** The parameter is the current time. */
const IS_UNREAD = `is_read = 0 AND is_own = 0 AND message_type <> 'system'
  AND revoked_at IS NULL AND ${IS_LIVE}`;

const MARK_READ = 'UPDATE messages SET is_read = 1 WHERE conversation_id = ? AND is_read = 0';

const HIDE_MESSAGES = `
  UPDATE messages
  SET deleted_at = ?, content = NULL, media_json = NULL, reply_preview = NULL, ext_json = NULL
`;

/** Later than any time, because times are compared as texts. */
const END_OF_TIME = '9999';

const now = () => new Date(serverNow()).toISOString();
