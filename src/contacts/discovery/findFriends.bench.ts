/*
 * Measures the contact search in two ways: its total time against that of hashing alone, and the
 * longest time for which it blocks the event loop. The contacts are generated, and the lookup is
 * answered from memory, so no network time is included.
 */
import { getSodium } from '@/platform/crypto/sodium';
import { type BenchRow, compare } from '../../../test/bench';
import { findFriends } from './findFriends';
import { normalizeEmail, normalizePhone } from './identifiers';
import { identifierHash } from './lookupPlan';

const FRAME_MS = 1000 / 60;

/**
 * Each contact has a phone number, every second one also an email address, and every tenth is
 * found.
 */
export async function bench(): Promise<BenchRow[]> {
  const sodium = await getSodium();
  // 7919 and 5000 share no factor, so the names are all different but out of order, which gives
  // the final sort real work. The numbers alternate between three spellings, e.g. "+91 98100
  // 10000", "098101 10001" and "98102 10002".
  const contacts = Array.from({ length: 5000 }, (_, i) => ({
    name: `Contact ${(i * 7919) % 5000}`,
    phones: [`${['+91 ', '0', ''][i % 3]}98${100 + (i % 900)} ${10_000 + i}`],
    emails: i % 2 ? [`Contact.${i}@halu.test`] : [],
  }));
  const identifiers = contacts.flatMap(({ phones, emails }) => [
    ...phones.map((phone) => ['phone', String(normalizePhone(phone))] as const),
    ...emails.map((email) => ['email', String(normalizeEmail(email))] as const),
  ]);
  const hashAll = () => identifiers.map(([kind, text]) => identifierHash(sodium, kind, text));
  // Two contacts have three identifiers, so every 15th identifier is the phone number of every
  // tenth contact: 500 rows from 7,500 hashes.
  const rows = hashAll()
    .filter((_, at) => at % 15 === 0)
    // Through JSON, like rows from the backend.
    .map((hash, at) =>
      JSON.parse(JSON.stringify({ identifier_hash: sodium.to_hex(hash), user_id: `${at}` })),
    );
  // The first batch gets all rows and later ones get none, so each row is matched once.
  const find = async () => {
    const answers = [rows];
    const { friends } = await findFriends(contacts, async () => answers.pop() ?? []);
    if (friends.length !== rows.length) throw new Error('Not all friends were found.');
  };

  const larger = [contacts, contacts, contacts, contacts].flat();

  return [
    // Runs this many times, because each run is so short that one garbage collection doubles its
    // time.
    await compare('hash and match 5,000 contacts', 2, hashAll, find, 201),
    {
      what: 'the longest stand of the screen with 20,000, against a frame',
      floorMs: FRAME_MS,
      ms: await longestStand(() => findFriends(larger, async () => [])),
      aim: 2,
    },
  ];
}

/**
 * The timer can only fire while the work yields, so a long gap between two calls of `draw` is a
 * time without rendering.
 */
async function longestStand(work: () => Promise<unknown>): Promise<number> {
  let [longest, last] = [0, performance.now()];
  const draw = () => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  };
  const timer = setInterval(draw);
  await work();
  // Counts the stretch since the last tick, which would otherwise be missed.
  draw();
  clearInterval(timer);
  return longest;
}
