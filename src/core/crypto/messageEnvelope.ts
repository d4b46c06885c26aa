import type { Sodium } from '@/platform/crypto/sodium';
import { fromUtf8, KEY_LEN, utf8 } from './bytes';
import { DecryptionError } from './decryptionErrors';
import { ENVELOPE_V2_LABEL, ENVELOPE_V3_LABEL } from './labels';

export const ENVELOPE_VERSION = 2;
export const ENVELOPE_V3 = 3;

/**
 * Identifies a message. Its envelope is bound to these ids, so no part of it fits another message.
 */
export interface MessageContext {
  conversationId: string;
  messageId: string;
  senderDeviceId: string;
}

export interface RecipientDevice {
  deviceId: string;
  /** X25519 identity key. */
  publicKey: string;
}

/** The body is encrypted once. Each device gets the body's key in its own slot. */
export interface MessageEnvelope {
  v: typeof ENVELOPE_VERSION | typeof ENVELOPE_V3;
  /** Nonce of the body. */
  n: string;
  /** Ciphertext of the body. */
  c: string;
  /** Key slots by device id. Each slot is checked when it is opened. */
  k: Record<string, unknown>;
}

export const isEnvelopeV3 = (envelope: MessageEnvelope): boolean => envelope.v === ENVELOPE_V3;

export const serializeEnvelope = ({ v, n, c, k }: MessageEnvelope): string =>
  JSON.stringify({ v, n, c, k });

export function parseAnyEnvelope(text: string): MessageEnvelope {
  let value: Partial<MessageEnvelope> | null;
  try {
    value = JSON.parse(text);
  } catch {
    throw new DecryptionError('Malformed envelope');
  }
  const { v, n, c, k } = value ?? {};
  if (
    (v !== ENVELOPE_VERSION && v !== ENVELOPE_V3) ||
    typeof n !== 'string' ||
    typeof c !== 'string' ||
    typeof k !== 'object' ||
    k === null ||
    Array.isArray(k)
  )
    throw new DecryptionError('Unsupported envelope version');
  return { v, n, c, k };
}

/** Associated data that binds a static envelope to its message. */
export const associatedData = (context: MessageContext): Uint8Array =>
  nameMessage(ENVELOPE_V2_LABEL, context);

/** Associated data that binds the envelope of a chat message to its message. */
export const associatedDataV3 = (context: MessageContext): Uint8Array =>
  nameMessage(ENVELOPE_V3_LABEL, context);

/**
 * Hash of the associated data. Key slots are bound to it, so that each opens only its own message.
 */
export const slotBinding = (sodium: Sodium, data: Uint8Array): Uint8Array =>
  sodium.crypto_generichash(32, data, null);

/** The caller wipes the content key. */
export function encryptBody(
  sodium: Sodium,
  plaintext: string,
  data: Uint8Array,
): { n: string; c: string; contentKey: Uint8Array } {
  const contentKey = sodium.randombytes_buf(KEY_LEN);
  const nonce = sodium.randombytes_buf(sodium.crypto_aead_xchacha20poly1305_ietf_NPUBBYTES);
  const ciphertext = sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(
    plaintext,
    data,
    null,
    nonce,
    contentKey,
  );
  return { n: sodium.to_base64(nonce), c: sodium.to_base64(ciphertext), contentKey };
}

export function decryptBody(
  sodium: Sodium,
  envelope: MessageEnvelope,
  data: Uint8Array,
  contentKey: Uint8Array,
): string {
  if (contentKey.length !== KEY_LEN) throw new DecryptionError('Malformed content key');
  try {
    const body = sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(
      null,
      sodium.from_base64(envelope.c),
      data,
      sodium.from_base64(envelope.n),
      contentKey,
    );
    return fromUtf8(body);
  } catch {
    throw new DecryptionError();
  }
}

const nameMessage = (label: string, context: MessageContext): Uint8Array =>
  utf8([label, context.conversationId, context.messageId, context.senderDeviceId].join('|'));
