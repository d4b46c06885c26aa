import type { Sodium } from '@/platform/crypto/sodium';
import { concat, isB64Key, KEY_LEN, u32, unb64, utf8 } from './bytes';
import { InvalidBundleError } from './decryptionErrors';
import {
  generateX25519KeyPair,
  isSignedBy,
  type KeyPair,
  sign,
  verifyIdentityBinding,
} from './identityKeys';
import { SIGNED_PREKEY_CONTEXT } from './labels';

/** Ids are 32-bit integers in the backend's tables. */
export const MAX_PREKEY_ID = 0x7fffffff;

/** A key that this device publishes so that another one can start a session while it is offline. */
export interface OneTimePreKeyRecord extends KeyPair {
  id: number;
  createdAt: number;
}

/** A signed prekey is used by many devices, and replaced from time to time. */
export interface SignedPreKeyRecord extends OneTimePreKeyRecord {
  signature: string;
}

/** Another device's published keys, as the backend returns them. */
export interface PreKeyBundle {
  deviceId: string;
  userId: string;
  identityKey: string;
  signingKey: string;
  identitySignature: string;
  signedPreKeyId: number;
  signedPreKey: string;
  signedPreKeySignature: string;
  /** Both are null if the device has no one-time prekeys left. */
  oneTimePreKeyId: number | null;
  oneTimePreKey: string | null;
}

/** The keys that this device already trusts for another one. */
export interface PinnedKeys {
  identityKey: string;
  /** Null until a signing key was seen. */
  signingKey: string | null;
}

export function generateSignedPreKey(
  sodium: Sodium,
  id: number,
  signingSecretKey: string,
  createdAt = Date.now(),
): SignedPreKeyRecord {
  const pair = generateX25519KeyPair(sodium);
  const signature = sign(sodium, signedMessage(sodium, id, pair.pub), signingSecretKey);
  return { id, ...pair, signature, createdAt };
}

export function verifySignedPreKey(
  sodium: Sodium,
  signingKey: string,
  id: number,
  preKey: string,
  signature: string,
): boolean {
  return (
    isPreKeyId(id) &&
    isB64Key(sodium, preKey) &&
    isSignedBy(sodium, signingKey, signedMessage(sodium, id, preKey), signature)
  );
}

export function generateOneTimePreKeys(
  sodium: Sodium,
  firstId: number,
  count: number,
  createdAt = Date.now(),
): OneTimePreKeyRecord[] {
  return Array.from({ length: count }, (_, i) => ({
    id: (firstId + i) % MAX_PREKEY_ID,
    ...generateX25519KeyPair(sodium),
    createdAt,
  }));
}

/** Throws an error with the first reason why the bundle must not be used. */
export function verifyBundle(sodium: Sodium, bundle: PreKeyBundle, pinned: PinnedKeys): void {
  const { identityKey, signingKey, oneTimePreKeyId, oneTimePreKey } = bundle;

  if (identityKey !== pinned.identityKey)
    throw new InvalidBundleError('identity key does not match pinned key');
  if (pinned.signingKey !== null && signingKey !== pinned.signingKey)
    throw new InvalidBundleError('signing key does not match pinned key');
  if (!verifyIdentityBinding(sodium, identityKey, signingKey, bundle.identitySignature))
    throw new InvalidBundleError('identity binding signature is invalid');
  if (
    !verifySignedPreKey(
      sodium,
      signingKey,
      bundle.signedPreKeyId,
      bundle.signedPreKey,
      bundle.signedPreKeySignature,
    )
  )
    throw new InvalidBundleError('signed prekey signature is invalid');
  // An id that doesn't fit into a key slot would make the message fail for all other recipients,
  // too.
  if (oneTimePreKey !== null && !(isB64Key(sodium, oneTimePreKey) && isPreKeyId(oneTimePreKeyId)))
    throw new InvalidBundleError('malformed one-time prekey');
}

const isPreKeyId = (id: number | null): boolean =>
  id !== null && Number.isInteger(id) && id >= 0 && id <= MAX_PREKEY_ID;

const signedMessage = (sodium: Sodium, id: number, preKey: string): Uint8Array =>
  concat(utf8(SIGNED_PREKEY_CONTEXT), u32(id), unb64(sodium, preKey, KEY_LEN));
