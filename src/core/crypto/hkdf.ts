import type { Sodium } from '@/platform/crypto/sodium';
import { concat, wipe } from './bytes';

/** Lengths of a SHA-512 hash and of the blocks that SHA-512 works on, in bytes. */
const HASH_LEN = 64;
const BLOCK_LEN = 128;

/** Reused for each hash, because in most engines a new array costs more than the hashing. */
const scratch = new Uint8Array(4 * BLOCK_LEN);

/** HMAC (RFC 2104) with SHA-512. libsodium's own HMAC is missing on the phone. */
export function hmacSha512(sodium: Sodium, key: Uint8Array, message: Uint8Array): Uint8Array {
  const blockKey = key.length > BLOCK_LEN ? sodium.crypto_hash(key) : key;
  const inner = hashPadded(sodium, blockKey, 0x36, message);
  const result = hashPadded(sodium, blockKey, 0x5c, inner);
  wipe(inner);
  if (blockKey !== key) wipe(blockKey);
  return result;
}

const EMPTY = new Uint8Array(0);

/** HKDF (RFC 5869). No salt means a salt of zeros, because HMAC pads its key with zeros. */
export function hkdfSha512(
  sodium: Sodium,
  salt: Uint8Array | null,
  input: Uint8Array,
  info: Uint8Array,
  length: number,
): Uint8Array {
  if (!Number.isInteger(length) || length < 1 || length > 255 * HASH_LEN)
    throw new RangeError('HKDF length out of range');

  const key = hmacSha512(sodium, salt ?? EMPTY, input);
  const output = new Uint8Array(length);
  let block: Uint8Array = EMPTY;
  for (let at = 0, count = 1; at < length; at += HASH_LEN, count++) {
    const message = concat(block, info, Uint8Array.of(count));
    wipe(block);
    block = hmacSha512(sodium, key, message);
    wipe(message);
    output.set(block.subarray(0, length - at), at);
  }
  wipe(key, block);
  return output;
}

function hashPadded(sodium: Sodium, key: Uint8Array, pad: number, message: Uint8Array): Uint8Array {
  const length = BLOCK_LEN + message.length;
  const bytes = length > scratch.length ? new Uint8Array(length) : scratch.subarray(0, length);
  bytes.fill(pad, 0, BLOCK_LEN);
  for (let i = 0; i < key.length; i++) bytes[i] = (key[i] ?? 0) ^ pad;
  bytes.set(message, BLOCK_LEN);
  const hash = sodium.crypto_hash(bytes);
  wipe(bytes);
  return hash;
}
