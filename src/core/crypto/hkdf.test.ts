/*
 * Compares HMAC and HKDF with Node's implementation, at the lengths where their handling changes.
 */
import { createHmac, hkdfSync } from 'node:crypto';
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { hkdfSha512, hmacSha512 } from './hkdf';

const sodium = await getSodium();
/**
 * Counts up from 1 and wraps after 255, so byte 256 is 0.
 */
const count = (length: number) => Uint8Array.from({ length }, (_, i) => i + 1);

// The block of SHA-512 has 128 bytes. A key of 129 is the shortest that HMAC hashes before use.
test.each([0, 32, 128, 129])(
  'HMAC with a key of %i bytes has the same result as in Node',
  (length) => {
    const [key, message] = [count(length), count(300)];
    const expected = createHmac('sha512', key).update(message).digest();
    expect(Buffer.from(hmacSha512(sodium, key, message))).toEqual(expected);
    expect(key).toEqual(count(length));
  },
);

// HKDF makes 64 bytes per step and at most 255 steps, so 65 needs a second step and 16320 is the
// maximum.
test.each([1, 56, 64, 65, 16320])('HKDF of %i bytes has the same result as in Node', (length) => {
  // No salt and an empty one must give the same result.
  for (const salt of [null, new Uint8Array(0), count(32)]) {
    const expected = hkdfSync('sha512', count(40), salt ?? '', 'info', length);
    expect(hkdfSha512(sodium, salt, count(40), Buffer.from('info'), length)).toEqual(
      new Uint8Array(expected),
    );
  }
});

test.each([0, 16321, 1.5])('HKDF refuses a length of %d', (length) => {
  expect(() => hkdfSha512(sodium, null, count(32), count(1), length)).toThrow(
    new RangeError('HKDF length out of range'),
  );
});
