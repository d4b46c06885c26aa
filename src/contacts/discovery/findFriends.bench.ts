import { getSodium } from '@/platform/crypto/sodium';
import { type BenchRow, compare } from '../../../test/bench';
import { findFriends } from './findFriends';
import { identifierHash } from './lookupPlan';

const FRAME_MS = 1000 / 60;

/** Each contact has a number, every second one an address too, and every tenth is found. */
export async function bench(): Promise<BenchRow[]> {
  const sodium = await getSodium();
  const contacts = Array.from({ length: 5000 }, (_, i) => ({
    name: `Contact ${(i * 7919) % 5000}`,
    phones: [`${['+91 ', '0', ''][i % 3]}98${100 + (i % 900)} ${10_000 + i}`],
    emails: i % 2 ? [`Contact.${i}@halu.test`] : [],
  }));
  const hashAll = () => [
    ...contacts.map((_, i) =>
      identifierHash(sodium, 'phone', `+9198${100 + (i % 900)}${10_000 + i}`),
    ),
    ...contacts
      .slice(2500)
      .map((_, i) => identifierHash(sodium, 'email', `contact.${2 * i + 1}@halu.test`)),
  ];
  const rows = hashAll()
    .slice(0, 500)
    .map((identifier_hash, i) => ({
      identifier_hash,
      user_id: `${i}`,
      username: 'a',
      display_name: 'A',
    }));
  const find = async () => {
    const answers = [rows];
    const { friends } = await findFriends(contacts, async () => answers.pop() ?? []);
    if (friends.length !== rows.length) throw new Error('Not all friends were found.');
  };

  return [
    await compare('hash and match 5,000 contacts', 2, hashAll, find, 31),
    {
      what: 'the longest stand of the screen meanwhile, in frames',
      floorMs: FRAME_MS,
      ms: await longestStand(find),
      aim: 1.5,
    },
  ];
}

async function longestStand(work: () => Promise<void>): Promise<number> {
  let [longest, last] = [0, performance.now()];
  const draw = () => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  };
  const timer = setInterval(draw);
  await work();
  draw();
  clearInterval(timer);
  return longest;
}
