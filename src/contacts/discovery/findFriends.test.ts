/*
 * Checks the whole search with a mocked lookup: what is sent, which rows count as friends and how
 * they are merged. Hashes are computed with Node's own crypto and a label written out here, so a
 * change to the hashed text makes the tests fail.
 */
import { createHash } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { findFriends } from './findFriends';

const hash = (text: string) =>
  createHash('sha256').update(`halu-discovery-v1|${text}`).digest('hex');
const contact = (name: string, phones: string[], emails: string[] = []) => ({
  name,
  phones,
  emails,
});
const row = (identifier_hash: string, name: string) => ({
  identifier_hash,
  user_id: name,
  username: name,
  display_name: null,
});

test('only people whose whole hash matches are found, each once with all their contact names', async () => {
  const [number, address, other] = [
    'phone|+919876543210',
    'email|bélá@halu.test',
    'phone|+919000000001',
  ].map(hash);
  // The second row shares 32 hexadecimal characters with the first, and so the same six-byte key.
  // Only the whole hash tells them apart.
  const lookUp = vi.fn(async () => [
    row(String(number), 'bela'),
    row(`${number?.slice(0, 32)}${'0'.repeat(32)}`, 'stranger'),
    row(String(address), 'bela'),
    row(String(other), 'chitra'),
  ]);
  // Three spellings give one number, "121" is too short and the person's own address is skipped.
  // With the address and the last number, three identifiers remain.
  const found = await findFriends(
    [
      contact('Mama', ['98765 43210', '+91 98765 43210', '121']),
      contact('Home', ['098765 43210'], ['Asha@halu.test']),
      contact('Work', [], ['BÉLÁ@halu.test']),
      contact('', ['90000 00001']),
    ],
    lookUp,
    { myEmail: 'ASHA@halu.test' },
  );

  expect(lookUp.mock.calls).toEqual([
    [[number, address, other].map((one) => one?.slice(0, 4)).sort()],
  ]);
  expect(found).toMatchObject({
    checked: 3,
    prefixesSent: 3,
    friends: [
      { displayName: 'chitra', contactNames: ['90000 00001'] },
      { displayName: 'bela', contactNames: ['Mama', 'Home', 'Work'] },
    ],
  });
});

test('batches are sent one after another, none after an error, and none for an empty address book', async () => {
  // 4,500 different numbers share some prefixes, but still fill two batches of 2,000 and part of a
  // third.
  const contacts = Array.from({ length: 4500 }, (_, i) => contact('', [String(9e9 + i)]));
  const lookUp = vi.fn().mockResolvedValueOnce([]).mockRejectedValue(new Error('too often'));
  const onProgress = vi.fn();
  await expect(findFriends(contacts, lookUp, { onProgress })).rejects.toThrow('too often');
  // Progress is reported after an answer, so the failed second batch adds no call.
  expect(onProgress.mock.calls).toEqual([[1, 3]]);
  expect(await findFriends([], lookUp)).toEqual({ friends: [], checked: 0, prefixesSent: 0 });
  expect(lookUp.mock.calls.map(([prefixes]) => prefixes.length)).toEqual([2000, 2000]);
});
