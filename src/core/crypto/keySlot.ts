import type { Sodium } from '@/platform/crypto/sodium';
import { concatShared, KEY_LEN, readU32, u32, unb64 } from './bytes';
import { DecryptionError } from './decryptionErrors';
import { HEADER_LEN } from './doubleRatchet';
import { MAX_PREKEY_ID } from './preKeys';
import type { X3dhHeader } from './x3dh';

/** The content key of one message, encrypted for one device. */
export interface KeySlot {
  /** Ratchet header. */
  h: Uint8Array;
  /** The content key, encrypted with the session's next message key. */
  c: Uint8Array;
  /** Lets the recipient start its side of the session. Sent until the recipient has answered. */
  p?: X3dhHeader;
}

const MAX_SLOT_TEXT = 4096;
const MIN_CIPHERTEXT_LEN = 16;

/** The first byte of a slot is its kind. */
const PLAIN = 1;
const PREKEY = 2;
const PREKEY_WITH_ONE_TIME = 3;

/** Offset of the ratchet header, which follows the first byte and the parts of `p`. */
const HEADER_AT: Record<number, number> = {
  [PLAIN]: 1,
  [PREKEY]: 1 + 2 * KEY_LEN + 4,
  [PREKEY_WITH_ONE_TIME]: 1 + 2 * KEY_LEN + 8,
};

export function serializeSlot(sodium: Sodium, { h, c, p }: KeySlot): string {
  const beginning = p ? preKeyParts(sodium, p) : [Uint8Array.of(PLAIN)];
  return sodium.to_base64(concatShared(...beginning, h, c));
}

export function parseSlot(sodium: Sodium, text: unknown): KeySlot {
  const bytes = decode(sodium, text);
  const kind = bytes[0] ?? 0;
  const headerAt = HEADER_AT[kind];
  if (headerAt === undefined || bytes.length < headerAt) throw malformed();
  const p = kind === PLAIN ? undefined : readPreKeyHeader(sodium, bytes, kind);

  const ciphertextAt = headerAt + HEADER_LEN;
  if (bytes.length < ciphertextAt + MIN_CIPHERTEXT_LEN) throw malformed();
  return {
    h: bytes.subarray(headerAt, ciphertextAt),
    c: bytes.subarray(ciphertextAt),
    ...(p && { p }),
  };
}

function preKeyParts(sodium: Sodium, { ik, ek, s, o }: X3dhHeader): Uint8Array[] {
  const keys = [unb64(sodium, ik, KEY_LEN), unb64(sodium, ek, KEY_LEN)];
  return o === undefined
    ? [Uint8Array.of(PREKEY), ...keys, u32(s)]
    : [Uint8Array.of(PREKEY_WITH_ONE_TIME), ...keys, u32(s), u32(o)];
}

function readPreKeyHeader(sodium: Sodium, bytes: Uint8Array, kind: number): X3dhHeader {
  const idsAt = 1 + 2 * KEY_LEN;
  const header: X3dhHeader = {
    ik: sodium.to_base64(bytes.subarray(1, 1 + KEY_LEN)),
    ek: sodium.to_base64(bytes.subarray(1 + KEY_LEN, idsAt)),
    s: readU32(bytes, idsAt),
  };
  if (kind === PREKEY_WITH_ONE_TIME) header.o = readU32(bytes, idsAt + 4);
  if (header.s > MAX_PREKEY_ID || (header.o ?? 0) > MAX_PREKEY_ID)
    throw new DecryptionError('Malformed X3DH header');
  return header;
}

function decode(sodium: Sodium, text: unknown): Uint8Array {
  if (typeof text !== 'string' || text.length > MAX_SLOT_TEXT) throw malformed();
  try {
    return sodium.from_base64(text);
  } catch {
    throw malformed();
  }
}

const malformed = () => new DecryptionError('Malformed key slot');
