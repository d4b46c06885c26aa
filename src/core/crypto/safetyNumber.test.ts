/*
 * Compares fingerprints and safety numbers with digits computed separately through Node's crypto,
 * so that a changed hash input, round count or digit grouping is noticed.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { partyFingerprint, safetyNumber } from './safetyNumber';

const sodium = await getSodium();
const keyOf = (byte: number) => Buffer.alloc(32, byte).toString('base64url');
const asha = { userId: 'asha', keys: [keyOf(1), keyOf(200)] };
const bela = { userId: 'bela', keys: [keyOf(3)] };

/** Computes the digits in another way, with Node's own BLAKE2b and big integers. */
function expectedDigits({ userId, keys }: typeof asha) {
  const blake = (...parts: (Buffer | string)[]) =>
    createHash('blake2b512')
      .update(Buffer.concat(parts.map((part) => Buffer.from(part))))
      .digest();
  // The keys are sorted as base64url text before decoding, as in partyFingerprint. Sorting the
  // decoded bytes could give another order.
  const all = Buffer.concat([...keys].sort().map((key) => Buffer.from(key, 'base64url')));
  // The user id enters only this first hash, while the keys enter every round.
  let hash = blake(Buffer.from([0, 1]), all, userId);
  for (let i = 0; i < 5200; i++) hash = blake(hash, all);
  // Five bytes make a 40-bit number, whose last five digits are kept with leading zeros.
  return [0, 5, 10, 15, 20, 25]
    .map((at) => BigInt(`0x${hash.toString('hex', at, at + 5)}`) % 100000n)
    .map((group) => String(group).padStart(5, '0'))
    .join('');
}

test("a fingerprint has 30 digits, which don't depend on the order of the keys", () => {
  const digits = partyFingerprint(sodium, asha.userId, asha.keys);
  expect(digits).toBe(expectedDigits(asha));
  expect(partyFingerprint(sodium, asha.userId, [...asha.keys].reverse())).toBe(digits);
  expect(() => partyFingerprint(sodium, 'asha', [])).toThrow('No identity keys to fingerprint');
});

test('both people see the same safety number', () => {
  const number = safetyNumber(sodium, asha, bela);
  expect(safetyNumber(sodium, bela, asha)).toBe(number);
  expect(number).toMatch(/^(\d{5} ){11}\d{5}$/);
  // Sorting the two halves of 30 digits makes the result independent of who is asking.
  expect(number.replaceAll(' ', '')).toBe([asha, bela].map(expectedDigits).sort().join(''));
});
