import type { Sodium } from '@/platform/sodium';
import { concat } from './bytes';

/** SHA-512: length of its result and of the blocks it works on. */
const HASH_LEN = 64;
const BLOCK_LEN = 128;

/** RFC 2104 over SHA-512; libsodium's own HMAC is missing on the phone. */
export function hmacSha512(sodium: Sodium, key: Uint8Array, message: Uint8Array): Uint8Array {
  const blockKey = key.length > BLOCK_LEN ? sodium.crypto_hash(key) : key;
  const inner = padded(blockKey, 0x36, message);
  const innerHash = sodium.crypto_hash(inner);
  const outer = padded(blockKey, 0x5c, innerHash);
  const result = sodium.crypto_hash(outer);
  for (const secret of [inner, innerHash, outer]) sodium.memzero(secret);
  if (blockKey !== key) sodium.memzero(blockKey);
  return result;
}

/** RFC 5869. Without a salt, 64 zero bytes take its place. */
export function hkdfSha512(
  sodium: Sodium,
  salt: Uint8Array | null,
  input: Uint8Array,
  info: Uint8Array,
  length: number,
): Uint8Array {
  if (!Number.isInteger(length) || length < 1 || length > 255 * HASH_LEN)
    throw new RangeError('HKDF length out of range');

  const key = hmacSha512(sodium, salt?.length ? salt : new Uint8Array(HASH_LEN), input);
  const output = new Uint8Array(length);
  let block: Uint8Array = new Uint8Array(0);
  for (let at = 0, count = 1; at < length; at += HASH_LEN, count++) {
    const message = concat(block, info, Uint8Array.of(count));
    sodium.memzero(block);
    block = hmacSha512(sodium, key, message);
    sodium.memzero(message);
    output.set(block.subarray(0, length - at), at);
  }
  sodium.memzero(block);
  sodium.memzero(key);
  return output;
}

function padded(key: Uint8Array, pad: number, message: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(BLOCK_LEN + message.length).fill(pad, 0, BLOCK_LEN);
  key.forEach((byte, i) => {
    bytes[i] = byte ^ pad;
  });
  bytes.set(message, BLOCK_LEN);
  return bytes;
}
