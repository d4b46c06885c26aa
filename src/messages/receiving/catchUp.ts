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
  /** Gives the page back. Rows are on their way until it has settled. */
  onPage(page: Promise<boolean>): Promise<boolean>;
}

/** When this device last had everything, by the backend's clock. */
const CAUGHT_UP_AT = 'caught_up_at';
/** A page is stored in parts, so that the first messages show while the others are decrypted. */
export const PART_SIZE = 200;
/** Then a row counts as unreadable: all chats wait behind it. */
const MAX_TRIES = 3;

/**
 * Reads what is new for one account, from all chats together and in the order in which the server
 * has taken it: one chain of keys serves all chats of two devices. Rows are stored together with
 * how far each chat has come, so it does not matter where the app ends.
 */
export class CatchUp {
  readonly #database: AccountDatabase;
  readonly #listeners: Listeners;
  /** The conversations in which the next round expects something. */
  readonly #expected = new Set<string>();
  readonly #round = coalesced(() => this.#readAll());
  #obstacle = { id: '', tries: 0 };

  constructor(database: AccountDatabase, listeners: Listeners) {
    this.#database = database;
    this.#listeners = listeners;
  }

  /** Naming the conversations saves a request: the backend would tell which they are. */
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

  /** True when there is more. */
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
        // To find the one at fault.
        for (const one of rows) await this.#takeRows(session, names, [one]);
        return;
      }
      if (!row || this.#countTry(row.id) < MAX_TRIES) throw error;
      await this.#store(session, names, [{ row, failure: decryptFailureText(error) }]);
      console.warn('[MessageRepository] message passed over:', (error as Error).message);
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

/** What fails here is the fault of no row. */
async function prepareDecrypting({ userId }: SessionSnapshot, rows: ServerMessageRow[]) {
  if (!(await cryptoManager.sessionsFor(userId))) throw new Error('Secure sessions are not ready');
  await keyDirectory.getKeys(rows.map((row) => row.sender_device_id));
}

/** Until a new device has published its keys, whoever writes has to leave it out. It asks for those. */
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

/** Rows of any conversations, the oldest first. Gives what became of them, by conversation. */
export async function storeNewRows(
  receiving: Receiving,
  received: ReceivedRow[],
): Promise<Map<string, ApplyResult[]>> {
  const { connection, session } = receiving;
  const results = await storeRows(receiving, received);
  const shown = received.filter((_, index) => results[index]?.kind === 'message');
  const others = received.filter((_, index) => results[index]?.kind !== 'message');
  await advanceKnownTimes(connection, latestTimes(received));

  // Any other row would tell its sender that this device is online, and the person nothing.
  const delivered = shown.filter(({ row }) => row.sender_user_id !== session.userId);
  await oweReceipts(connection, 'delivered', latestTimes(delivered));

  for (const { row, failure, isLost } of shown) {
    const { id: subject, conversation_id: conversationId, sender_user_id: userId } = row;
    if (failure && row.message_type === 'system') await doubtTimer(connection, conversationId);
    else if (isLost)
      await owe(connection, [{ kind: 'resend request', conversationId, subject, userId }]);
  }

  // An edit holds a text, too, and has no message with which it would go.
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

/** By conversation. */
const latestTimes = (received: ReceivedRow[]): Record<string, string> =>
  Object.fromEntries(received.map(({ row }) => [row.conversation_id, row.created_at]));
