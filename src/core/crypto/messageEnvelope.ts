import type { Sodium } from '@/platform/sodium';
import { fromUtf8, KEY_LEN } from './bytes';
import { DecryptionError } from './decryptionErrors';

export const ENVELOPE_VERSION = 2;
export const ENVELOPE_V3 = 3;

/** Which message this is. Bound into its envelope, so no part of it fits another message. */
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

/** The body is encrypted once; each device finds the key to it in its own slot. */
export interface MessageEnvelope {
  v: typeof ENVELOPE_VERSION | typeof ENVELOPE_V3;
  /** Nonce of the body. */
  n: string;
  /** Ciphertext of the body. */
  c: string;
  /** Key slots by device id; each is checked when it is opened. */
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

export const contextText = (label: string, context: MessageContext): string =>
  [label, context.conversationId, context.messageId, context.senderDeviceId].join('|');

/** What a key slot must hold or prove, so that it opens this message only. */
export const bindingOf = (sodium: Sodium, context: string): Uint8Array =>
  sodium.crypto_generichash(32, context, null);

export function sealBody(
  sodium: Sodium,
  plaintext: string,
  context: string,
): { n: string; c: string; contentKey: Uint8Array } {
  const contentKey = sodium.randombytes_buf(KEY_LEN);
  const nonce = sodium.randombytes_buf(sodium.crypto_aead_xchacha20poly1305_ietf_NPUBBYTES);
  const ciphertext = sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(
    plaintext,
    context,
    null,
    nonce,
    contentKey,
  );
  return { n: sodium.to_base64(nonce), c: sodium.to_base64(ciphertext), contentKey };
}

export function openBody(
  sodium: Sodium,
  envelope: MessageEnvelope,
  context: string,
  contentKey: Uint8Array,
): string {
  try {
    const body = sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(
      null,
      sodium.from_base64(envelope.c),
      context,
      sodium.from_base64(envelope.n),
      contentKey,
    );
    return fromUtf8(body);
  } catch {
    throw new DecryptionError();
  }
}
