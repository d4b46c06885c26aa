import type { Sodium } from '@/platform/crypto/sodium';
import { concat, isB64Key, KEY_LEN, unb64, utf8, wipe } from './bytes';
import { IDENTITY_BINDING_CONTEXT } from './labels';

/** Both keys are in base64. */
export interface KeyPair {
  pub: string;
  priv: string;
}

const SIGNATURE_LEN = 64;
const SIGNING_SECRET_LEN = 64;

/** Creates the X25519 key pair that identifies a device in every envelope and session. */
export function generateIdentityKeyPair(sodium: Sodium): { publicKey: string; secretKey: string } {
  const { pub, priv } = generateX25519KeyPair(sodium);
  return { publicKey: pub, secretKey: priv };
}

export function generateX25519KeyPair(sodium: Sodium): KeyPair {
  return toText(sodium, sodium.crypto_box_keypair());
}

/** Creates the Ed25519 key pair with which a device signs the other keys that it publishes. */
export function generateSigningKeyPair(sodium: Sodium): KeyPair {
  return toText(sodium, sodium.crypto_sign_keypair());
}

/**
 * Creates the identity binding, a signature which proves that a device's identity key and signing
 * key belong together.
 */
export function signIdentityKey(
  sodium: Sodium,
  identityKey: string,
  signingSecretKey: string,
): string {
  return sign(sodium, bindingMessage(sodium, identityKey), signingSecretKey);
}

export function verifyIdentityBinding(
  sodium: Sodium,
  identityKey: string,
  signingKey: string,
  binding: string,
): boolean {
  return (
    isB64Key(sodium, identityKey) &&
    isSignedBy(sodium, signingKey, bindingMessage(sodium, identityKey), binding)
  );
}

export function sign(sodium: Sodium, message: Uint8Array, signingSecretKey: string): string {
  const secretKey = unb64(sodium, signingSecretKey, SIGNING_SECRET_LEN);
  try {
    return sodium.to_base64(sodium.crypto_sign_detached(message, secretKey));
  } finally {
    wipe(secretKey);
  }
}

/** Returns false for malformed input instead of throwing, because it comes from other devices. */
export function isSignedBy(
  sodium: Sodium,
  signingKey: string,
  message: Uint8Array,
  signature: string,
): boolean {
  if (!isB64Key(sodium, signingKey) || !isB64Key(sodium, signature, SIGNATURE_LEN)) return false;
  try {
    return sodium.crypto_sign_verify_detached(
      sodium.from_base64(signature),
      message,
      sodium.from_base64(signingKey),
    );
  } catch {
    // libsodium throws for some invalid keys of the right length.
    return false;
  }
}

const bindingMessage = (sodium: Sodium, identityKey: string): Uint8Array =>
  concat(utf8(IDENTITY_BINDING_CONTEXT), unb64(sodium, identityKey, KEY_LEN));

function toText(
  sodium: Sodium,
  { publicKey, privateKey }: { publicKey: Uint8Array; privateKey: Uint8Array },
): KeyPair {
  const pair = { pub: sodium.to_base64(publicKey), priv: sodium.to_base64(privateKey) };
  wipe(privateKey);
  return pair;
}
