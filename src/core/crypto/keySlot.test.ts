/*
 * Checks that a key slot survives writing and reading, that its bytes keep a fixed layout, and
 * that malformed text is refused with the expected message. The tests share one slot and add the
 * prekey part where they need it.
 */
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { DecryptionError } from './decryptionErrors';
import { type KeySlot, parseSlot, serializeSlot } from './keySlot';

const sodium = await getSodium();
const bytes = (length: number, first: number) =>
  Uint8Array.from({ length }, (_, i) => (first + i) % 256);
const [ik, ek] = [bytes(32, 1), bytes(32, 101)].map((key) => sodium.to_base64(key));
if (!ik || !ek) throw new Error('two keys were made');
const slot: KeySlot = { h: bytes(40, 0), c: bytes(48, 200) };

// Unpadded base64 needs 4 characters for 3 bytes, rounded up. A plain slot has 1 + 40 + 48 = 89
// bytes, so 119 characters; `p` adds 68 bytes, or 72 with `o`.
test.each<[KeySlot, number, number]>([
  [slot, 1, 119],
  [{ ...slot, p: { ik, ek, s: 2 ** 31 - 1 } }, 2, 210],
  [{ ...slot, p: { ik, ek, s: 0, o: 258 } }, 3, 215],
])('a slot is read as it was written', (written, kind, length) => {
  const text = serializeSlot(sodium, written);
  expect(text).toHaveLength(length);
  expect(Buffer.from(text, 'base64url')[0]).toBe(kind);
  // Strict equality also rejects a `p` that is present but undefined.
  expect(parseSlot(sodium, text)).toStrictEqual(written);
});

test('a prekey slot holds its parts in a fixed order', () => {
  // 258 is 0x0102, so its bytes reveal a swapped byte order.
  const text = serializeSlot(sodium, { ...slot, p: { ik, ek, s: 7, o: 258 } });
  expect(Buffer.from(text, 'base64url')).toEqual(
    Buffer.concat(
      [[3], bytes(32, 1), bytes(32, 101), [0, 0, 0, 7], [0, 0, 1, 2], slot.h, slot.c].map(
        Buffer.from,
      ),
    ),
  );
});

const textOf = (kind: number, length: number) =>
  Buffer.concat([Buffer.from([kind]), Buffer.alloc(length - 1)]).toString('base64url');

test('the shortest slot holds an empty ciphertext with its tag', () => {
  expect(parseSlot(sodium, textOf(1, 57)).c).toHaveLength(16);
});

// Lengths 56 and 128 are one byte short of a whole slot, 68 and 72 of the ratchet header's start.
// An id of 2 ** 31 still fits in four bytes, so only reading refuses it.
test.each([
  ['Malformed key slot', null],
  ['Malformed key slot', ''],
  ['Malformed key slot', 'A'.repeat(4097)],
  ['Malformed key slot', `${textOf(1, 57)}=`],
  ['Malformed key slot', textOf(0, 200)],
  ['Malformed key slot', textOf(4, 200)],
  ['Malformed key slot', textOf(1, 56)],
  ['Malformed key slot', textOf(2, 68)],
  ['Malformed key slot', textOf(3, 72)],
  ['Malformed key slot', textOf(3, 128)],
  ['Malformed X3DH header', serializeSlot(sodium, { ...slot, p: { ik, ek, s: 2 ** 31 } })],
  ['Malformed X3DH header', serializeSlot(sodium, { ...slot, p: { ik, ek, s: 1, o: 2 ** 31 } })],
])('a wrong slot is refused with "%s": %s', (message, text) => {
  expect(() => parseSlot(sodium, text)).toThrow(new DecryptionError(message));
});
