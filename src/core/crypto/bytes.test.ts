/*
 * Checks the byte formats with hand-written bytes, and the key decoding with texts that each break
 * one rule.
 */
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { isB64Key, lp, readU32, u32, unb64, utf8 } from './bytes';
import { DecryptionError } from './decryptionErrors';

const sodium = await getSodium();
/**
 * 43 characters carry 258 bits: 32 bytes and two spare bits, which must be zero.
 */
const key = 'A'.repeat(43);

test('numbers are unsigned, 32 bits long and big-endian', () => {
  expect([...u32(0)]).toEqual([0, 0, 0, 0]);
  expect([...u32(0xfffefdfc)]).toEqual([0xff, 0xfe, 0xfd, 0xfc]);
  // The view starts at byte 1 of its buffer, so offset 1 means byte 2. Ignoring the view's start
  // would read 9, 0xff, 0xfe, 0xfd.
  expect(readU32(Uint8Array.of(9, 9, 0xff, 0xfe, 0xfd, 0xfc).subarray(1), 1)).toBe(0xfffefdfc);
  for (const wrong of [-1, 1.5, 2 ** 32, Number.NaN])
    expect(() => u32(wrong)).toThrow(new RangeError('u32 out of range'));
  expect(() => readU32(new Uint8Array(7), 4)).toThrow(RangeError);
});

test('a length prefix counts bytes, not characters', () => {
  expect([...lp(utf8('é'))]).toEqual([0, 0, 0, 2, 0xc3, 0xa9]);
});

// The final "B" sets a spare bit. 44 characters decode well, but to 33 bytes, hence the other
// message.
test.each([
  ['padding', `${key}=`, 'Malformed key material'],
  ['the standard alphabet', `+/${'A'.repeat(41)}`, 'Malformed key material'],
  ['spare bits', `${'A'.repeat(42)}B`, 'Malformed key material'],
  ['no text', 7, 'Malformed key material'],
  ['another length', 'A'.repeat(44), 'Key material has the wrong length'],
])('key text with %s is refused', (_, text, message) => {
  expect(() => unb64(sodium, text, 32)).toThrow(new DecryptionError(message));
  expect(isB64Key(sodium, text)).toBe(false);
});

test('base64 text is a valid key only if it has the right number of bytes', () => {
  expect(isB64Key(sodium, key)).toBe(true);
  expect(isB64Key(sodium, 'A'.repeat(86))).toBe(false);
  expect(isB64Key(sodium, 'A'.repeat(86), 64)).toBe(true);
  // 132 characters would be exactly 99 bytes, but text of more than 128 characters is refused
  // before decoding.
  expect(isB64Key(sodium, 'A'.repeat(132), 99)).toBe(false);
});
