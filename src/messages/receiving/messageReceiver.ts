import { currentSession, type SessionSnapshot } from '@/core/auth/session';
import { KeyedMutex } from '@/core/keyedMutex';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import {
  addSpan,
  readKnownHistory,
  readKnownTimes,
  readSpan,
  type Span,
} from '@/core/storage/knownHistory';
import type { MessageRecord, ServerMessageRow } from '@/core/storage/messageRecord';
import { readMessage } from '@/core/storage/messageRows';
import type { Connection } from '@/platform/storage/database';
import { saveReadMark, selfSync } from '../ownDevices/selfSync';
import { sendOwedRequests } from '../resendRequests';
import { oweReceipts, type ReceiptKind, sendOwedReceipts } from '../sending/receipts';
import { sendOwedAnswers } from '../sending/resendAnswers';
import { dropHopelessUpdates, withEarlierUpdates } from '../stored/applyUpdates';
import { databaseOf } from '../stored/databaseOf';
import { DELETIONS_CURSOR } from '../stored/deletionsCursor';
import { type NewerPage, readPage, readPageFrom, saveMessage } from '../stored/messageTable';
import { forgetNewerPayloads } from '../stored/newerPayloads';
import { readSyncState, saveSyncState } from '../stored/syncState';
import { CatchUp } from './catchUp';
import { decryptRows } from './decryptRows';
import {
  DELETIONS_AT_ONCE,
  type Deletion,
  fetchAllDeletions,
  fetchDeletions,
  fetchRowsAfter,
  fetchRowsBefore,
  fetchRowsById,
  PAGE_SIZE,
} from './fetchRows';
import { readLinkedAt, readMarks } from './marks';
import { readAfterUpdate } from './readAfterUpdate';
import {
  type ApplyResult,
  isSameMessage,
  type MemberNames,
  type Receiving,
  receive,
  revokeMessage,
  storeRows,
} from './storeRows';

export interface MessagePage {
  /** Oldest first. */
  messages: MessageRecord[];
  hasMore: boolean;
}

export type ChatChange = [conversationId: string, ApplyResult];

type ReceivedListener = (conversationId: string, results: ApplyResult[]) => void;

const NEWER_PAGE_SIZE = 200;

interface Chat {
  session: SessionSnapshot;
  database: AccountDatabase;
  conversationId: string;
  names: MemberNames;
}

/**
 * Loads the messages from the backend, without gaps within a conversation. Realtime events only
 * announce that there is something to load, because any member could fake them.
 */
class MessageReceiver {
  readonly #listeners = new Set<ReceivedListener>();
  /** Runs one load at a time for each account and conversation. */
  readonly #turns = new KeyedMutex();
  /** One for each sign-in. */
  readonly #catchUps = new WeakMap<AccountDatabase, CatchUp>();
  /** Pages that may have been fetched and are not stored yet. */
  readonly #pages = new Set<Promise<unknown>>();

  /**
   * Calls the listener for everything that is new or has changed, whichever call has loaded it.
   * Returns a function that removes the listener.
   */
  onReceived(listener: ReceivedListener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /**
   * Loads what is new in all conversations since the last time. Naming those with something new
   * saves a request. Throws when the backend cannot be reached.
   */
  async syncLatest(session: SessionSnapshot, conversationIds: string[] = []): Promise<void> {
    if (session.isDemo) return;
    const database = await databaseOf(session);
    const catchUp =
      this.#catchUps.get(database) ??
      new CatchUp(database, {
        onReceived: (conversationId, results) => this.tell(conversationId, results),
        onPage: (page) => this.#watch(page),
      });
    this.#catchUps.set(database, catchUp);
    await catchUp.run(conversationIds);
    sendOwed(session, database);
  }

  /**
   * Does the same for a list of conversations that was just loaded, but only if it shows new
   * messages.
   */
  async syncList(
    session: SessionSnapshot,
    conversations: Pick<ConversationRecord, 'id' | 'updatedAt'>[],
  ): Promise<void> {
    const database = await databaseOf(session);
    // Read even without conversations, so that the first message doesn't have to wait for it.
    await readLinkedAt(database, session);
    const marks = await readKnownTimes(database);
    const ids = conversations
      .filter(({ id, updatedAt }) => updatedAt > (marks.get(id) ?? ''))
      .map(({ id }) => id);
    if (ids.length > 0) await this.syncLatest(session, ids);
    else sendOwed(session, database);
  }

  /** The newest messages, or those before a time. Without a connection, the stored ones. */
  async loadPage(
    session: SessionSnapshot,
    conversationId: string,
    names: MemberNames,
    before?: string,
  ): Promise<MessagePage> {
    const database = await databaseOf(session);
    const chat = { session, database, conversationId, names };
    // The backend returns no messages of a group that was left. They may be loaded after a return.
    const isAlone = session.isDemo || (await hasLeft(database, conversationId));
    if (!isAlone)
      try {
        if (!before) await this.syncLatest(session, [conversationId]);
        return await this.#turns.run(turnOf(chat), async () => {
          const page = await this.#completePage(chat, before);
          const hasWaited = !before && (await this.#readAgain(chat, page.messages));
          // Messages may have changed during the wait.
          return hasWaited ? this.#completePage(chat) : page;
        });
      } catch (error) {
        console.warn('[MessageRepository] page not loaded:', (error as Error).message);
      }
    const messages = await readPage(database, conversationId, PAGE_SIZE, { before });
    const known = await readKnownHistory(database, conversationId);
    return pageOf(messages, !isAlone && known?.since !== '');
  }

  /**
   * The messages from a time on. Loads missing ones from the backend first. Without a connection,
   * returns the stored ones.
   */
  async loadNewerPage(
    session: SessionSnapshot,
    conversationId: string,
    names: MemberNames,
    from: string,
  ): Promise<NewerPage> {
    const database = await databaseOf(session);
    const chat = { session, database, conversationId, names };
    if (!session.isDemo && !(await hasLeft(database, conversationId)))
      try {
        return await this.#turns.run(turnOf(chat), () => this.#completeNewerPage(chat, from));
      } catch (error) {
        console.warn('[MessageRepository] page not loaded:', (error as Error).message);
      }
    return readPageFrom(database, conversationId, from, NEWER_PAGE_SIZE);
  }

  /**
   * Applies what was deleted for everyone since the last time. Throws when the backend cannot be
   * reached.
   */
  async syncDeletions(session: SessionSnapshot): Promise<void> {
    if (session.isDemo) return;
    await this.#turns.run(`${session.userId} deletions`, async () => {
      const database = await databaseOf(session);
      for (let isMore = true; isMore; ) {
        const rows = await fetchDeletions(await readSyncState(database, DELETIONS_CURSOR));
        // Pages that were fetched earlier could still add one of these messages, so wait for them.
        await Promise.allSettled(this.#pages);
        for (const [conversationId, result] of await storeDeletions(session, database, rows))
          this.tell(conversationId, [result]);
        isMore = rows.length === DELETIONS_AT_ONCE;
      }
    });
  }

  /**
   * Adds messages from another device or a backup, which `store` writes into these conversations.
   * Messages that were deleted for everyone since then are deleted again in the same transaction.
   * Throws when the backend cannot be reached.
   */
  async addHistory(
    session: SessionSnapshot,
    conversationIds: string[],
    store: (connection: Connection) => Promise<ChatChange[]>,
  ): Promise<void> {
    const database = await databaseOf(session);
    // New messages must be decrypted first. Messages that `store` adds are not decrypted any more,
    // and a key chain can only skip a limited number.
    await this.syncLatest(session);
    await readMarks(database, session, conversationIds);
    await this.#turns.run(`${session.userId} deletions`, async () => {
      const deletions = await fetchAllDeletions();
      const changes = await receive(session, database, new Map(), async (receiving) => [
        ...(await store(receiving.connection)),
        ...(await revokeDeleted(receiving, deletions)),
      ]);
      const byChat = new Map<string, ApplyResult[]>();
      for (const [id, result] of changes)
        if (!byChat.get(id)?.push(result)) byChat.set(id, [result]);
      for (const [id, results] of byChat) this.tell(id, results);
    });
    // The other device may have had an older version of the app.
    await this.readAfterUpdate(session);
  }

  /** Shows what older versions of the app couldn't read. Needs no connection. */
  async readAfterUpdate(session: SessionSnapshot): Promise<void> {
    const database = await databaseOf(session);
    await readAfterUpdate(session, database, (id, results) => this.tell(id, results));
  }

  /**
   * Sends a receipt to the other members. After reading, also notifies the person's other devices.
   * Never throws, because a receipt that cannot be sent stays pending for the next sync.
   */
  async markReceipt(conversationId: string, kind: ReceiptKind): Promise<void> {
    const session = currentSession();
    if (!session || session.isDemo) return;
    try {
      const database = await databaseOf(session);
      const until = (await readKnownHistory(database, conversationId))?.until;
      if (!until) return;
      const isNews = await database.transaction(async (connection) => {
        await oweReceipts(connection, kind, { [conversationId]: until });
        return kind === 'read' && saveReadMark(connection, { c: conversationId, at: until });
      });
      if (isNews) void selfSync.publish(session);
      await sendOwedReceipts(database);
    } catch (error) {
      warnOfReceipt(error);
    }
  }

  /**
   * Adds notices between the messages, which nobody has sent. Notices that were added before stay
   * as they are.
   */
  async addNotices(
    session: SessionSnapshot,
    conversationId: string,
    notices: MessageRecord[],
  ): Promise<void> {
    const database = await databaseOf(session);
    const chat = { session, database, conversationId, names: new Map() };
    await this.#turns.run(turnOf(chat), async () => {
      // Makes sure that the conversation's history has a start before notices are stored in it.
      await readMarks(database, session, [conversationId]);
      const results = await database.transaction(async (connection) => {
        const clearedAt = (await readKnownHistory(connection, conversationId))?.clearedAt ?? '';
        const added: ApplyResult[] = [];
        for (const message of notices.filter(({ createdAt }) => createdAt > clearedAt)) {
          if (await readMessage(connection, message.id)) continue;
          const notice = await withEarlierUpdates(connection, message);
          await saveMessage(connection, notice);
          added.push({ kind: 'message', message: notice });
        }
        return added;
      });
      this.tell(conversationId, results);
    });
  }

  /** Notifies all listeners. Also called for changes that this device has sent itself. */
  tell(conversationId: string, results: ApplyResult[]): void {
    for (const listener of this.#listeners) listener(conversationId, results);
  }

  /** Loads older messages until the page is full or starts with the first message. */
  async #completePage(chat: Chat, before?: string): Promise<MessagePage> {
    const { database, conversationId } = chat;
    await readMarks(database, chat.session, [conversationId]);
    for (;;) {
      const { since } = await readSpan(database, conversationId, before);
      const messages = await readPage(database, conversationId, PAGE_SIZE, { before, since });
      if (messages.length >= PAGE_SIZE || !since) return pageOf(messages, since !== '');
      await this.#watch(this.#takeOlderPage(chat, since));
    }
  }

  /** Loads newer messages until there are some, or none can be missing. */
  async #completeNewerPage(chat: Chat, from: string): Promise<NewerPage> {
    const { database, conversationId } = chat;
    for (;;) {
      const { until } = await readSpan(database, conversationId, from);
      const page = await readPageFrom(database, conversationId, from, NEWER_PAGE_SIZE, until);
      if (!page.hasNewer || page.messages.some(({ createdAt }) => createdAt > from)) return page;
      await this.#watch(this.#takeNewerPage(chat, until));
    }
  }

  async #watch<Result>(page: Promise<Result>): Promise<Result> {
    this.#pages.add(page);
    try {
      return await page;
    } finally {
      this.#pages.delete(page);
    }
  }

  async #takeOlderPage(chat: Chat, before: string): Promise<void> {
    const rows = await fetchRowsBefore(chat.conversationId, before);
    const isFull = rows.length === PAGE_SIZE;
    await this.#storeSpan(chat, rows, {
      since: (isFull && rows[0]?.created_at) || '',
      until: before,
    });
  }

  /** Leaves out the messages that `CatchUp` loads, because they would be decrypted out of order. */
  async #takeNewerPage(chat: Chat, after: string): Promise<void> {
    const { since: end } = await readSpan(chat.database, chat.conversationId);
    const rows = await fetchRowsAfter(chat.conversationId, after, end);
    const isFull = rows.length === PAGE_SIZE;
    await this.#storeSpan(chat, rows, {
      since: after,
      until: (isFull && rows.at(-1)?.created_at) || end,
    });
  }

  /**
   * Stores rows from before this device was linked. Decrypting them doesn't skip keys of newer
   * messages.
   */
  async #storeSpan(chat: Chat, rows: ServerMessageRow[], span: Span): Promise<void> {
    const { session, database, conversationId, names } = chat;
    const received = await decryptRows(database, session, rows);
    await receive(session, database, names, async (receiving) => {
      const { connection } = receiving;
      await storeRows(receiving, received);
      const { since } = await addSpan(connection, conversationId, span);
      if (!since) await dropHopelessUpdates(connection, conversationId);
    });
  }

  /**
   * Decrypts unreadable messages again, because a newer version of the app may support them.
   * Returns false when there were none.
   */
  async #readAgain(chat: Chat, messages: MessageRecord[]): Promise<boolean> {
    const { session, database, names } = chat;
    const ids = messages
      .filter(({ messageType, revokedAt }) => messageType === 'unavailable' && !revokedAt)
      .map(({ id }) => id);
    if (ids.length === 0) return false;
    const received = await decryptRows(database, session, await fetchRowsById(ids));
    const readable = received.filter(({ payload }) => payload);
    await receive(session, database, names, (receiving) => storeRows(receiving, readable));
    return true;
  }
}

export const messageReceiver = new MessageReceiver();

/**
 * For other content that is encrypted with the sessions between devices. Fetch it, await this, and
 * then decrypt it with the oldest first. That way it is not decrypted before earlier messages.
 * Throws when the backend cannot be reached.
 */
export const waitForTurn = (session: SessionSnapshot): Promise<void> =>
  messageReceiver.syncLatest(session);

const hasLeft = async (connection: Connection, conversationId: string): Promise<boolean> =>
  (await connection.first(
    "SELECT 1 FROM conversations_cache WHERE id = ? AND json ->> '$.hasLeft'",
    [conversationId],
  )) !== null;

function sendOwed(session: SessionSnapshot, database: AccountDatabase): void {
  void sendOwedReceipts(database).catch(warnOfReceipt);
  void sendOwedRequests(session);
  void sendOwedAnswers(session);
}

const warnOfReceipt = (error: unknown) =>
  console.warn('[MessageRepository] receipt failed:', (error as Error).message);

const turnOf = ({ session, conversationId }: Chat) => `${session.userId} ${conversationId}`;

/** @param messages one more than the page holds when there are older ones */
const pageOf = (messages: MessageRecord[], isCutOff: boolean): MessagePage => ({
  messages: messages.slice(-PAGE_SIZE),
  hasMore: isCutOff || messages.length > PAGE_SIZE,
});

function storeDeletions(
  session: SessionSnapshot,
  database: AccountDatabase,
  rows: Deletion[],
): Promise<ChatChange[]> {
  return receive(session, database, new Map(), async (receiving) => {
    const latest = rows.at(-1)?.deleted_at;
    if (latest) await saveSyncState(receiving.connection, DELETIONS_CURSOR, latest);
    return revokeDeleted(receiving, rows);
  });
}

/** Deletes the messages that are stored on this device. The others will arrive as deleted. */
async function revokeDeleted(receiving: Receiving, rows: Deletion[]): Promise<ChatChange[]> {
  const changes: ChatChange[] = [];
  // History from another device can contain these payloads without their message.
  await forgetNewerPayloads(
    receiving.connection,
    rows.map(({ id }) => id),
  );
  for (const row of rows) {
    const message = await readMessage(receiving.connection, row.id);
    if (!message || message.revokedAt || !isSameMessage(message, row)) continue;
    changes.push([message.conversationId, await revokeMessage(receiving, message, row.deleted_at)]);
  }
  return changes;
}
