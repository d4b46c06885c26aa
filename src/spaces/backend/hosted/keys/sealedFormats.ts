import { fromUtf8, KEY_LEN, utf8, wipe } from '@/core/crypto/bytes';
import type { Sodium } from '@/platform/crypto/sodium';
import { attachmentsOf } from '../../../model/attachment';
import type { AttachmentKey, SpaceAttachment, SpaceMessage } from '../../../model/message';
import { SpacesError } from '../../refusals';

// What a private space stores: secret boxes, with keys and bytes in URL-safe base64.

/** A JSON text: `{"v":1,"n":nonce,"c":box}` */
export type SpaceCiphertext = string;

/** The key of a space, in a box that only one device opens. */
export interface SpaceKeyEnvelope {
  v: 1;
  sealed: string;
}

/** What is sealed of a message with attachments. */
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

/** Null for anything that was not sealed with this key. */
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

/** The bare text, unless it has attachments or would itself be taken for a packed body. */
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

/** Of a JSON text that another member has written; none when it is no JSON. */
export function fieldsOf(text: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(text));
  } catch {
    return NO_FIELDS;
  }
}

/** In one piece, under a key of its own. */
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
