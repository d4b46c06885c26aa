/*
 * Times the storing of the same received messages in two databases: one goes through `receive` and
 * `storeNewRows`, the other runs a bare insert. All rows and values are built before the timing
 * starts. Each run then takes one prepared turn off its list, so no run meets ids that are stored
 * already.
 */
import { openAccountDatabase } from '@/core/storage/accountDatabase';
import { messageValues, SAVE_MESSAGE } from '@/core/storage/messageRows';
import { type BenchRow, compare } from '../../../test/bench';
import { after, messageWith } from '../message.fixture';
import { PART_SIZE, storeNewRows } from './catchUp';
import { type ReceivedRow, receive } from './storeRows';

const TURNS = 7;
const COUNT = 10_000;
const WORDS =
  'we are late the train stands still before the bridge नमस्ते कल मिलते हैं see you at nine then'.split(
    ' ',
  );
const session = { userId: 'asha', deviceId: 'phone', displayName: 'Asha', isDemo: false };

/**
 * Measures how long it takes to store decrypted rows, compared with plain inserts in as many
 * transactions.
 */
export async function bench(): Promise<BenchRow[]> {
  const [ours, bare] = [await openAccountDatabase('ours'), await openAccountDatabase('bare')];
  const turns = Array.from({ length: TURNS }, (_, turn) => parts(turn));
  // Made from the same rows as `turns`, so both sides store equal ids and texts, and the
  // conversion isn't timed.
  const values = turns.map((turn) => turn.map((part) => part.map(valuesOf)));
  // Cuts off the conflict clause, which leaves a plain insert that would fail on a repeated id.
  const insert = SAVE_MESSAGE.slice(0, SAVE_MESSAGE.indexOf('ON CONFLICT'));
  const names = new Map([['bela', 'Bela']]);
  return [
    await compare(
      'store 10,000 received messages',
      1.5,
      async () => {
        for (const part of values.shift() ?? [])
          await bare.transaction((connection) => connection.runMany(insert, part));
      },
      async () => {
        for (const part of turns.shift() ?? [])
          await receive(session, ours, names, (receiving) => storeNewRows(receiving, part));
      },
      TURNS,
    ),
  ];
}

/**
 * `COUNT` should be a multiple of `PART_SIZE`, since a fractional length is cut down and the
 * remaining rows would be missing. The running number grows through parts and turns, so rows stay
 * sorted by time, as `storeRows` requires.
 */
const parts = (turn: number): ReceivedRow[][] =>
  Array.from({ length: COUNT / PART_SIZE }, (_, part) =>
    Array.from({ length: PART_SIZE }, (_, i) => received(turn * COUNT + part * PART_SIZE + i)),
  );

/**
 * Varies the text without randomness: for `i` = 1 the words 3 to 12 are joined, for `i` = 2 the
 * words 6, 8, 10 and so on, wrapping around at 19.
 */
const received = (i: number): ReceivedRow => ({
  payload: {
    t: 'text',
    body: Array.from({ length: 10 }, (_, n) => WORDS[(i * (n + 3)) % WORDS.length]).join(' '),
  },
  row: {
    id: crypto.randomUUID(),
    conversation_id: `chat ${i % 20}`,
    sender_device_id: 'tablet',
    sender_user_id: 'bela',
    ciphertext: '',
    message_type: 'text',
    media_id: null,
    reply_to_message_id: null,
    created_at: after(i * 1000),
    expires_at: null,
    deleted_at: null,
  },
});

const valuesOf = ({ row, payload }: ReceivedRow) =>
  messageValues(
    messageWith({
      id: row.id,
      conversationId: row.conversation_id,
      createdAt: row.created_at,
      content: payload?.t === 'text' ? payload.body : '',
      isOwn: false,
    }),
  );
