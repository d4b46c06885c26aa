import type { Sodium } from '@/platform/crypto/sodium';
import { DecryptionError } from './decryptionErrors';

/** Length of every X25519, root, chain, message and content key. */
export const KEY_LEN = 32;

const MAX_KEY_TEXT = 128;
const encoder = new TextEncoder();
const decoder = new TextDecoder('utf-8', { fatal: true });

export const utf8 = (text: string): Uint8Array => encoder.encode(text);

/** Throws if the bytes are not valid UTF-8. */
export const fromUtf8 = (bytes: Uint8Array): string => decoder.decode(bytes);

export const concat = (...parts: Uint8Array[]): Uint8Array =>
  fill(new Uint8Array(lengthOf(parts)), parts);

const shared = new Uint8Array(512);

/**
 * Like `concat`, but only for bytes that are not secret and are used at once, because the next call
 * overwrites them. In most engines, a new array of more than 64 bytes takes as long as encrypting
 * it.
 */
export function concatShared(...parts: Uint8Array[]): Uint8Array {
  const length = lengthOf(parts);
  return length > shared.length ? concat(...parts) : fill(shared.subarray(0, length), parts);
}

/** An unsigned 32-bit number in big-endian order, like every number in our byte formats. */
export function u32(value: number): Uint8Array {
  if (!Number.isInteger(value) || value < 0 || value > 0xffffffff)
    throw new RangeError('u32 out of range');
  return Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value);
}

export function readU32(bytes: Uint8Array, offset: number): number {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength).getUint32(offset);
}

/** Adds a length prefix. Without it, "ab" + "c" and "a" + "bc" would result in the same bytes. */
export const lp = (bytes: Uint8Array): Uint8Array => concat(u32(bytes.length), bytes);

/**
 * Overwrites secrets that are no longer needed. libsodium can do that, too, but on the phone each
 * call to it takes as long as a hash.
 */
export function wipe(...secrets: Uint8Array[]): void {
  for (const secret of secrets) secret.fill(0);
}

/** Decodes a key from outside or from storage. Throws a DecryptionError if it is malformed. */
export function unb64(sodium: Sodium, text: unknown, length?: number): Uint8Array {
  const bytes = decode(sodium, text);
  if (!bytes) throw new DecryptionError('Malformed key material');
  if (length !== undefined && bytes.length !== length)
    throw new DecryptionError('Key material has the wrong length');
  return bytes;
}

export function isB64Key(sodium: Sodium, text: unknown, length = KEY_LEN): text is string {
  return (
    typeof text === 'string' &&
    text.length <= MAX_KEY_TEXT &&
    decode(sodium, text)?.length === length
  );
}

function lengthOf(parts: Uint8Array[]): number {
  let length = 0;
  for (const part of parts) length += part.length;
  return length;
}

function fill(whole: Uint8Array, parts: Uint8Array[]): Uint8Array {
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

function decode(sodium: Sodium, text: unknown): Uint8Array | undefined {
  if (typeof text !== 'string') return undefined;
  try {
    return sodium.from_base64(text);
  } catch {
    // Each caller reports malformed text in its own way.
    return undefined;
  }
}
