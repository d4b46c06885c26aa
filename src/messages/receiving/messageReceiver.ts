import { currentSession, type SessionSnapshot } from '@/core/auth/session';
import { supabase } from '@/core/backend';
import { KeyedMutex } from '@/core/crypto/keyedMutex';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import {
  beginKnownHistory,
  type KnownHistory,
  readKnownHistory,
  saveKnownHistory,
} from '@/core/storage/knownHistory';
import type { MessageRecord, ServerMessageRow } from '@/core/storage/messageRecord';
import { loadOnce } from '@/platform/loadOnce';
import { saveReadMark, selfSync } from '../ownDevices/selfSync';
import { oweReceipt, type ReceiptKind, sendOwedReceipt } from '../sending/receipts';
import { answerResendRequest } from '../sending/resendAnswers';
import { withEarlierUpdates } from '../stored/applyUpdates';
import { databaseOf } from '../stored/databaseOf';
import { readMessage, readPage, saveMessage } from '../stored/messageTable';
import { decryptRows } from './decryptRows';
import {
  DELETIONS_AT_ONCE,
  type Deletion,
  type Direction,
  fetchDeletions,
  fetchRows,
  fetchRowsById,
  PAGE_SIZE,
} from './fetchRows';
import {
  type ApplyResult,
  isSameMessage,
  type MemberNames,
  receive,
  revokeMessage,
  storeRows,
} from './storeRows';

export interface MessagePage {
  /** Oldest first. */
  messages: MessageRecord[];
  hasMore: boolean;
}

type ReceivedListener = (conversationId: string, results: ApplyResult[]) => void;

interface Chat {
  session: SessionSnapshot;
  database: AccountDatabase;
  conversationId: string;
  names: MemberNames;
}

const DELETIONS_CURSOR = 'deletions_cursor';

/**
 * Brings the messages of the backend to this device. Each conversation is read in its own order and
 * without a gap: a page is stored together with how far it goes, so it does not matter where the
 * app ends. What is pushed only tells that there is something to read; any member could forge it.
 */
export class MessageReceiver {
  readonly #listeners = new Set<ReceivedListener>();
  /** By account and conversation, as is `#asked`. */
  readonly #turns = new KeyedMutex();
  /** Those that wait for their turn: whoever asks meanwhile shares their answer. */
  readonly #asked = new Map<string, Promise<number>>();
  /** Pages that may have been fetched and are not stored yet. */
  readonly #pages = new Set<Promise<unknown>>();
  /** Since when this device is there, by its id. */
  readonly #linkedAt = new Map<string, () => Promise<string>>();

  /**
   * Tells of all that is new or has changed, whichever call has brought it. Gives the function that
   * removes the listener.
   */
  onReceived(listener: ReceivedListener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /**
   * Reads what the conversation has got since the last time, and gives the number of rows. Fails
   * when the backend cannot be reached. Nothing is asked when nothing can be newer than
   * `updatedAt`: the time of the conversation, or that of a pushed message.
   */
  async syncLatest(
    session: SessionSnapshot,
    conversationId: string,
    names: MemberNames,
    updatedAt?: string,
  ): Promise<number> {
    if (session.isDemo) return 0;
    const database = await databaseOf(session);
    const known = updatedAt && (await readKnownHistory(database, conversationId));
    const chat = { session, database, conversationId, names };
    const count = known && updatedAt <= known.until ? 0 : await this.#askForLatest(chat);
    void sendOwedReceipt(database, conversationId).catch(warnOfReceipt);
    return count;
  }

  /** The newest messages, or those before a time. Without a connection, those that are here. */
  async loadPage(
    session: SessionSnapshot,
    conversationId: string,
    names: MemberNames,
    before?: string,
  ): Promise<MessagePage> {
    const database = await databaseOf(session);
    const chat = { session, database, conversationId, names };
    if (!session.isDemo)
      try {
        if (!before) await this.syncLatest(session, conversationId, names);
        return await this.#turns.run(turnOf(chat), async () => {
          const page = await this.#completePage(chat, before);
          const hasWaited = !before && (await this.#readAgain(chat, page.messages));
          // Meanwhile, messages can have changed.
          return hasWaited ? this.#completePage(chat) : page;
        });
      } catch (error) {
        console.warn('[MessageRepository] page not loaded:', (error as Error).message);
      }
    const messages = await readPage(database, conversationId, PAGE_SIZE, { before });
    const known = await readKnownHistory(database, conversationId);
    return pageOf(messages, !session.isDemo && known?.since !== '');
  }

  /**
   * Applies what was deleted for everyone since the last time. Fails when the backend cannot be
   * reached.
   */
  async syncDeletions(session: SessionSnapshot): Promise<void> {
    if (session.isDemo) return;
    await this.#turns.run(`${session.userId} deletions`, async () => {
      const database = await databaseOf(session);
      for (let isMore = true; isMore; ) {
        const rows = await fetchDeletions(await readCursor(database));
        // A page that was fetched before could still bring one of these messages.
        await Promise.allSettled(this.#pages);
        for (const [conversationId, result] of await storeDeletions(session, database, rows))
          this.tell(conversationId, [result]);
        isMore = rows.length === DELETIONS_AT_ONCE;
      }
    });
  }

  /**
   * Tells the others, and after reading the person's other devices, too. Never fails: what cannot
   * be sent goes with the next sync.
   */
  async markReceipt(conversationId: string, kind: ReceiptKind): Promise<void> {
    const session = currentSession();
    if (!session || session.isDemo) return;
    try {
      const database = await databaseOf(session);
      const until = (await readKnownHistory(database, conversationId))?.until;
      if (!until) return;
      const isNews = await database.transaction(async (connection) => {
        await oweReceipt(connection, conversationId, kind, until);
        return kind === 'read' && saveReadMark(connection, { c: conversationId, at: until });
      });
      if (isNews) void selfSync.publish(session);
      await sendOwedReceipt(database, conversationId);
    } catch (error) {
      warnOfReceipt(error);
    }
  }

  /**
   * Adds what stands between the messages without being one: nobody has sent it. What was added
   * before stays as it is.
   */
  async addNotices(
    session: SessionSnapshot,
    conversationId: string,
    notices: MessageRecord[],
  ): Promise<void> {
    const database = await databaseOf(session);
    const chat = { session, database, conversationId, names: new Map() };
    await this.#turns.run(turnOf(chat), async () => {
      // Where the history begins is told by the messages that are here, so notices come after it.
      await this.#readKnown(chat);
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

  /** Also for what this device has sent itself. */
  tell(conversationId: string, results: ApplyResult[]): void {
    for (const listener of this.#listeners) listener(conversationId, results);
  }

  #askForLatest(chat: Chat): Promise<number> {
    const turn = turnOf(chat);
    const asked =
      this.#asked.get(turn) ??
      this.#turns.run(turn, async () => {
        this.#asked.delete(turn);
        let count = 0;
        for (let rows = PAGE_SIZE; rows === PAGE_SIZE; count += rows)
          rows = await this.#takePage(chat, 'newer');
        return count;
      });
    this.#asked.set(turn, asked);
    return asked;
  }

  /** Reads back until the page is full or the conversation has begun. */
  async #completePage(chat: Chat, before?: string): Promise<MessagePage> {
    const { database, conversationId } = chat;
    for (;;) {
      const { since } = await this.#readKnown(chat);
      const messages = await readPage(database, conversationId, PAGE_SIZE, { before, since });
      if (messages.length >= PAGE_SIZE || !since) return pageOf(messages, since !== '');
      await this.#takePage(chat, 'older');
    }
  }

  /** The next rows after or before those that are known; gives their number. */
  async #takePage(chat: Chat, direction: Direction): Promise<number> {
    const page = this.#fetchAndStore(chat, direction);
    this.#pages.add(page);
    try {
      return await page;
    } finally {
      this.#pages.delete(page);
    }
  }

  async #fetchAndStore(chat: Chat, direction: Direction): Promise<number> {
    const { session, database, conversationId, names } = chat;
    const rows = await fetchRows(conversationId, direction, await this.#readKnown(chat));
    if (rows.length === 0 && direction === 'newer') return 0;
    const received = await decryptRows(database, session, rows);
    const results = await receive(session, database, names, async (receiving) => {
      const { connection } = receiving;
      const stored = await storeRows(receiving, conversationId, received);
      // Read again, because the conversation may have been cleared meanwhile.
      const known = await readKnownHistory(connection, conversationId);
      if (!known) return stored;
      const extended = extend(known, direction, rows);
      await saveKnownHistory(connection, conversationId, extended);
      if (direction === 'newer' && rows.some((row) => row.sender_user_id !== session.userId))
        await oweReceipt(connection, conversationId, 'delivered', extended.until);
      return stored;
    });
    if (direction === 'newer') {
      this.tell(conversationId, results);
      for (const { row, payload } of received)
        if (payload?.t === 'resend_req') void answerResendRequest(session, row, payload.ids);
    }
    return rows.length;
  }

  /**
   * Tries those that could not be read: a newer version of the app may understand them. False when
   * there were none.
   */
  async #readAgain(chat: Chat, messages: MessageRecord[]): Promise<boolean> {
    const { session, database, conversationId, names } = chat;
    const ids = messages
      .filter(({ messageType, revokedAt }) => messageType === 'unavailable' && !revokedAt)
      .map(({ id }) => id);
    if (ids.length === 0) return false;
    const received = await decryptRows(database, session, await fetchRowsById(ids));
    const readable = received.filter(({ payload }) => payload);
    await receive(session, database, names, (receiving) =>
      storeRows(receiving, conversationId, readable),
    );
    return true;
  }

  async #readKnown({ session, database, conversationId }: Chat): Promise<KnownHistory> {
    const known = await readKnownHistory(database, conversationId);
    if (known) return known;
    const linkedAt = await this.#readLinkedAt(session.deviceId);
    await beginKnownHistory(database, conversationId, linkedAt);
    return this.#readKnown({ session, database, conversationId, names: new Map() });
  }

  #readLinkedAt(deviceId: string): Promise<string> {
    const read =
      this.#linkedAt.get(deviceId) ??
      loadOnce(async () => {
        const { data } = await supabase
          .from('devices')
          .select('created_at')
          .eq('id', deviceId)
          .single()
          .throwOnError();
        return data.created_at;
      });
    this.#linkedAt.set(deviceId, read);
    return read();
  }
}

export const messageReceiver = new MessageReceiver();

/** For other readers of the chains between devices: all messages until now have been read then. */
export async function waitForTurn(session: SessionSnapshot): Promise<void> {
  const { data } = await supabase.from('conversations').select('id, updated_at').throwOnError();
  for (const { id, updated_at } of data)
    await messageReceiver.syncLatest(session, id, new Map(), updated_at);
}

const warnOfReceipt = (error: unknown) =>
  console.warn('[MessageRepository] receipt failed:', (error as Error).message);

const turnOf = ({ session, conversationId }: Chat) => `${session.userId} ${conversationId}`;

/** @param messages one more than the page holds when there are older ones */
const pageOf = (messages: MessageRecord[], isCutOff: boolean): MessagePage => ({
  messages: messages.slice(-PAGE_SIZE),
  hasMore: isCutOff || messages.length > PAGE_SIZE,
});

function extend(known: KnownHistory, direction: Direction, rows: ServerMessageRow[]): KnownHistory {
  if (direction === 'newer') return { ...known, until: rows.at(-1)?.created_at ?? known.until };
  const isBeginning = rows.length < PAGE_SIZE || known.since === '';
  return { ...known, since: isBeginning ? '' : (rows[0]?.created_at ?? '') };
}

async function readCursor(database: AccountDatabase): Promise<string | null> {
  const row = await database.first<{ value: string }>(
    'SELECT value FROM sync_state WHERE key = ?',
    [DELETIONS_CURSOR],
  );
  return row?.value ?? null;
}

/** Only what this device has; the rest comes as deleted. */
function storeDeletions(
  session: SessionSnapshot,
  database: AccountDatabase,
  rows: Deletion[],
): Promise<[conversationId: string, ApplyResult][]> {
  return receive(session, database, new Map(), async (receiving) => {
    const results: [string, ApplyResult][] = [];
    for (const row of rows) {
      const message = await readMessage(receiving.connection, row.id);
      if (!message || message.revokedAt || !isSameMessage(message, row)) continue;
      const result = await revokeMessage(receiving, message, row.deleted_at);
      results.push([message.conversationId, result]);
    }
    const latest = rows.at(-1)?.deleted_at;
    if (latest)
      await receiving.connection.run('REPLACE INTO sync_state VALUES (?, ?)', [
        DELETIONS_CURSOR,
        latest,
      ]);
    return results;
  });
}
