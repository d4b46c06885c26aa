import { fromUtf8, KEY_LEN, utf8, wipe } from '@/core/crypto/bytes';
import type { Sodium } from '@/platform/crypto/sodium';
import { attachmentsOf } from '../../../model/attachment';
import type { AttachmentKey, SpaceAttachment, SpaceMessage } from '../../../model/message';
import { SpacesError } from '../../refusals';

// The formats of encrypted data in private spaces: libsodium's secret boxes, with keys and bytes in
// URL-safe base64.

/** A JSON text: `{"v":1,"n":nonce,"c":box}` */
export type SpaceCiphertext = string;

/** The key of a space, in a sealed box that only one device can open. */
export interface SpaceKeyEnvelope {
  v: 1;
  sealed: string;
}

/**
 * The part of a message with attachments that is encrypted: its text `t` and the attachments `a`.
 */
interface PackedBody {
  v: 2;
  t: string;
  a: SpaceAttachment[];
}

const PACKED = '{"v":2';

export function sealText(sodium: Sodium, key: Uint8Array, text: string): SpaceCiphertext {
  const nonce = sodium.randombytes_buf(sodium.crypto_secretbox_NONCEBYTES);
  const box = sodium.crypto_secretbox_easy(utf8(text), nonce, key);
  return JSON.stringify({ v: 1, n: sodium.to_base64(nonce), c: sodium.to_base64(box) });
}

/** Returns null for anything that was not encrypted with this key. */
export function openText(sodium: Sodium, key: Uint8Array, sealed: string): string | null {
  try {
    const { n, c } = JSON.parse(sealed);
    return fromUtf8(
      sodium.crypto_secretbox_open_easy(sodium.from_base64(c), sodium.from_base64(n), key),
    );
  } catch {
    return null;
  }
}

/**
 * Returns the text itself if there are no attachments. A text that looks like a packed body is
 * packed, too.
 */
export const packBody = (text: string, attachments: SpaceAttachment[]): string =>
  attachments.length > 0 || text.startsWith(PACKED)
    ? JSON.stringify({ v: 2, t: text, a: attachments } satisfies PackedBody)
    : text;

export function unpackBody(body: string): Pick<SpaceMessage, 'content' | 'attachments'> {
  const { v, t, a } = body.startsWith(PACKED) ? fieldsOf(body) : NO_FIELDS;
  if (v !== 2 || typeof t !== 'string' || !Array.isArray(a))
    return { content: body, attachments: [] };
  return { content: t, attachments: attachmentsOf(a) };
}

const NO_FIELDS: Record<string, unknown> = {};

/** Parses a JSON object that another member has written. Returns no fields if it is invalid. */
export function fieldsOf(text: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(text));
  } catch {
    return NO_FIELDS;
  }
}

/** Encrypts a file in one piece, with a new key for each file. */
export function sealFileBytes(
  sodium: Sodium,
  bytes: Uint8Array,
): { data: Uint8Array; enc: AttachmentKey } {
  const key = sodium.randombytes_buf(KEY_LEN);
  const nonce = sodium.randombytes_buf(sodium.crypto_secretbox_NONCEBYTES);
  const data = sodium.crypto_secretbox_easy(bytes, nonce, key);
  const enc = { key: sodium.to_base64(key), nonce: sodium.to_base64(nonce) };
  wipe(key);
  return { data, enc };
}

export function openFileBytes(
  sodium: Sodium,
  data: Uint8Array,
  { key, nonce }: AttachmentKey,
): Uint8Array {
  try {
    return sodium.crypto_secretbox_open_easy(
      data,
      sodium.from_base64(nonce),
      sodium.from_base64(key),
    );
  } catch {
    throw new SpacesError('This file could not be decrypted.');
  }
}
