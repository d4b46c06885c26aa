import { requireSession, type SessionSnapshot } from '@/core/auth/session';
import { callProcedure } from '@/core/backend';
import { coalesced } from '@/core/coalesced';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { keyDirectory } from '@/core/crypto/keyDirectory';
import type { AccountDatabase } from '@/core/storage/accountDatabase';
import { advanceKnownTimes } from '@/core/storage/knownHistory';
import type { ServerMessageRow } from '@/core/storage/messageRecord';
import { forgetPlaintexts } from '@/core/storage/sealedSessionStore';
import { decryptFailureText } from '../format/decryptFailureText';
import { owe } from '../sending/owed';
import { oweReceipts } from '../sending/receipts';
import { doubtTimer } from '../stored/chatTimer';
import { readSyncState, saveSyncState } from '../stored/syncState';
import { decryptRows } from './decryptRows';
import { readLinkedAt, readMarks } from './marks';
import {
  type ApplyResult,
  type MemberNames,
  type ReceivedRow,
  type Receiving,
  receive,
  storeRows,
} from './storeRows';

interface Listeners {
  onReceived(conversationId: string, results: ApplyResult[]): void;
  /**
   * Gets each page while it is being loaded, and returns it. New rows may arrive until it settles.
   */
  onPage(page: Promise<boolean>): Promise<boolean>;
}

/** Key for the time when this device last had all messages, by the backend's clock. */
const CAUGHT_UP_AT = 'caught_up_at';
/** A page is stored in parts, so that the first messages show while the others are decrypted. */
export const PART_SIZE = 200;
/** After this many tries, a row counts as unreadable, because it blocks all chats. */
const MAX_TRIES = 3;

/**
 * Loads new messages from all chats of one account together, in the order in which the server
 * received them. The order matters, because two devices use one key chain for all their chats. Rows
 * are stored together with each chat's progress, so the app may end at any time.
 */
export class CatchUp {
  readonly #database: AccountDatabase;
  readonly #listeners: Listeners;
  /** Conversations that may have new messages in the next round. */
  readonly #expected = new Set<string>();
  readonly #round = coalesced(() => this.#readAll());
  #obstacle = { id: '', tries: 0 };

  constructor(database: AccountDatabase, listeners: Listeners) {
    this.#database = database;
    this.#listeners = listeners;
  }

  /** Passing the conversations saves the request in which the backend would list them. */
  run(conversationIds: string[]): Promise<void> {
    for (const id of conversationIds) this.#expected.add(id);
    return this.#round();
  }

  async #readAll(): Promise<void> {
    const session = requireSession();
    const ids = new Set(this.#expected);
    this.#expected.clear();
    while (await this.#listeners.onPage(this.#takePage(session, ids)));
  }

  /** Returns true when there is more. */
  async #takePage(session: SessionSnapshot, ids: Set<string>): Promise<boolean> {
    const database = this.#database;
    const since = await readSyncState(database, CAUGHT_UP_AT);
    const page = await callProcedure('get_new_messages', {
      p_marks: await readMarks(database, session, [...ids]),
      p_since: since ?? (await readLinkedAt(database, session)),
    });
    if ('unmarked' in page) {
      for (const id of page.unmarked) ids.add(id);
      return true;
    }

    const { rows, end } = page;
    const names = new Map(Object.entries(page.names));
    if (rows.length > 0) await prepareDecrypting(session, rows);
    for (let start = 0; start < rows.length; start += PART_SIZE)
      await this.#takeRows(session, names, rows.slice(start, start + PART_SIZE));
    if (!end) return true;
    await database.transaction(async (connection) => {
      await advanceKnownTimes(connection, end.marks);
      await saveSyncState(connection, CAUGHT_UP_AT, end.at);
    });
    return false;
  }

  async #takeRows(session: SessionSnapshot, names: MemberNames, rows: ServerMessageRow[]) {
    try {
      const received = await decryptRows(this.#database, session, rows);
      await this.#store(session, names, await markSkipped(this.#database, session, received));
    } catch (error) {
      const [row, second] = rows;
      if (second) {
        // Retries the rows one by one to find the one that fails.
        for (const one of rows) await this.#takeRows(session, names, [one]);
        return;
      }
      if (!row || this.#countTry(row.id) < MAX_TRIES) throw error;
      await this.#store(session, names, [{ row, failure: decryptFailureText(error) }]);
      console.warn(
        '[MessageRepository] gave up on an unreadable message:',
        (error as Error).message,
      );
    }
  }

  #countTry(id: string): number {
    const { id: last, tries } = this.#obstacle;
    this.#obstacle = { id, tries: last === id ? tries + 1 : 1 };
    return this.#obstacle.tries;
  }

  async #store(session: SessionSnapshot, names: MemberNames, received: ReceivedRow[]) {
    const results = await receive(session, this.#database, names, (receiving) =>
      storeNewRows(receiving, received),
    );
    for (const [conversationId, ofChat] of results)
      this.#listeners.onReceived(conversationId, ofChat);
  }
}

/** Runs before the rows are decrypted, because its errors are not caused by a single row. */
async function prepareDecrypting({ userId }: SessionSnapshot, rows: ServerMessageRow[]) {
  if (!(await cryptoManager.sessionsFor(userId))) throw new Error('Secure sessions are not ready');
  await keyDirectory.getKeys(rows.map((row) => row.sender_device_id));
}

/**
 * Senders skip a new device until it has published its keys. Marks such messages as lost, so that
 * this device requests them.
 */
async function markSkipped(
  database: AccountDatabase,
  session: SessionSnapshot,
  received: ReceivedRow[],
): Promise<ReceivedRow[]> {
  if (!received.some(({ isForOthers }) => isForOthers)) return received;
  const linkedAt = await readLinkedAt(database, session);
  return received.map((each) =>
    each.isForOthers && each.row.created_at > linkedAt ? { ...each, isLost: true } : each,
  );
}

/**
 * Stores rows of any conversations, which must be sorted with the oldest first. Returns the results
 * by conversation.
 */
export async function storeNewRows(
  receiving: Receiving,
  received: ReceivedRow[],
): Promise<Map<string, ApplyResult[]>> {
  const { connection, session } = receiving;
  const results = await storeRows(receiving, received);
  const shown = received.filter((_, index) => results[index]?.kind === 'message');
  const others = received.filter((_, index) => results[index]?.kind !== 'message');
  await advanceKnownTimes(connection, latestTimes(received));

  // Only messages that are shown get a receipt. For other rows, it would only reveal to the sender
  // that this device is online.
  const delivered = shown.filter(({ row }) => row.sender_user_id !== session.userId);
  await oweReceipts(connection, 'delivered', latestTimes(delivered));

  for (const { row, failure, isLost } of shown) {
    const { id: subject, conversation_id: conversationId, sender_user_id: userId } = row;
    if (failure && row.message_type === 'system') await doubtTimer(connection, conversationId);
    else if (isLost)
      await owe(connection, [{ kind: 'resend request', conversationId, subject, userId }]);
  }

  // An edit contains text, too. It has no message of its own with which its text would be deleted.
  await forgetPlaintexts(
    connection,
    others.map(({ row }) => row.id),
  );

  const byChat = new Map<string, ApplyResult[]>(
    received.map(({ row }) => [row.conversation_id, []]),
  );
  for (const [index, result] of results.entries())
    byChat.get(received[index]?.row.conversation_id ?? '')?.push(result);
  return byChat;
}

/** The time of the latest row, by conversation. */
const latestTimes = (received: ReceivedRow[]): Record<string, string> =>
  Object.fromEntries(received.map(({ row }) => [row.conversation_id, row.created_at]));
