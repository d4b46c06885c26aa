import type { Sodium } from '@/platform/crypto/sodium';
import { concat, KEY_LEN, unb64, wipe } from './bytes';
import { DecryptionError, NotAddressedToDeviceError } from './decryptionErrors';
import {
  associatedData,
  decryptBody,
  ENVELOPE_VERSION,
  encryptBody,
  type MessageContext,
  type MessageEnvelope,
  type RecipientDevice,
  slotBinding,
} from './messageEnvelope';

/** A slot holds the content key and the binding to its message. */
const SLOT_LEN = KEY_LEN + 32;

/**
 * Encrypts without sessions. The content key is encrypted from the sender's identity key to each
 * recipient's. Used for sync between a person's own devices.
 */
export function encryptEnvelope(
  sodium: Sodium,
  plaintext: string,
  context: MessageContext,
  senderSecretKey: string,
  recipients: RecipientDevice[],
): MessageEnvelope {
  if (recipients.length === 0) throw new Error('No recipient devices to encrypt for');

  const data = associatedData(context);
  const secretKey = sodium.from_base64(senderSecretKey);
  const { n, c, contentKey } = encryptBody(sodium, plaintext, data);
  const slot = concat(contentKey, slotBinding(sodium, data));
  try {
    const k: Record<string, string> = {};
    for (const { deviceId, publicKey } of recipients) {
      k[deviceId] ??= sealSlot(sodium, slot, sodium.from_base64(publicKey), secretKey);
    }
    return { v: ENVELOPE_VERSION, n, c, k };
  } finally {
    wipe(contentKey, slot, secretKey);
  }
}

export function decryptEnvelope(
  sodium: Sodium,
  envelope: MessageEnvelope,
  context: MessageContext,
  deviceId: string,
  secretKey: string,
  senderPublicKey: string,
): string {
  const sealed = envelope.k[deviceId];
  if (sealed === undefined) throw new NotAddressedToDeviceError();

  const data = associatedData(context);
  const slot = openSlot(sodium, sealed, senderPublicKey, secretKey);
  try {
    if (slot.length !== SLOT_LEN) throw new DecryptionError();
    if (!sodium.memcmp(slot.subarray(KEY_LEN), slotBinding(sodium, data)))
      throw new DecryptionError('Key slot is bound to a different message');
    return decryptBody(sodium, envelope, data, slot.subarray(0, KEY_LEN));
  } finally {
    wipe(slot);
  }
}

function sealSlot(
  sodium: Sodium,
  slot: Uint8Array,
  publicKey: Uint8Array,
  secretKey: Uint8Array,
): string {
  const nonce = sodium.randombytes_buf(sodium.crypto_box_NONCEBYTES);
  return sodium.to_base64(concat(nonce, sodium.crypto_box_easy(slot, nonce, publicKey, secretKey)));
}

function openSlot(
  sodium: Sodium,
  sealed: unknown,
  senderPublicKey: string,
  ownSecretKey: string,
): Uint8Array {
  const secretKey = unb64(sodium, ownSecretKey, KEY_LEN);
  try {
    const bytes = unb64(sodium, sealed);
    return sodium.crypto_box_open_easy(
      bytes.subarray(sodium.crypto_box_NONCEBYTES),
      bytes.subarray(0, sodium.crypto_box_NONCEBYTES),
      sodium.from_base64(senderPublicKey),
      secretKey,
    );
  } catch {
    throw new DecryptionError('Key slot could not be opened (wrong sender key or tampered)');
  } finally {
    wipe(secretKey);
  }
}
