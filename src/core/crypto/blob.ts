import type { Sodium } from '@/platform/crypto/sodium';
import { wipe } from './bytes';
import { DecryptionError } from './decryptionErrors';

/**
 * A whole file encrypted in one piece under a key of its own. New attachments go out in chunks;
 * files whose descriptor names no format version are of this kind.
 */
export interface EncryptedBlob {
  ciphertext: Uint8Array;
  key: string;
  nonce: string;
  /** Of the ciphertext. */
  hash: string;
}

export function encryptBlob(sodium: Sodium, plaintext: Uint8Array): EncryptedBlob {
  const key = sodium.crypto_aead_xchacha20poly1305_ietf_keygen();
  const nonce = sodium.randombytes_buf(sodium.crypto_aead_xchacha20poly1305_ietf_NPUBBYTES);
  try {
    const ciphertext = sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(
      plaintext,
      null,
      null,
      nonce,
      key,
    );
    return {
      ciphertext,
      key: sodium.to_base64(key),
      nonce: sodium.to_base64(nonce),
      hash: blobHash(sodium, ciphertext),
    };
  } finally {
    wipe(key);
  }
}

export function decryptBlob(
  sodium: Sodium,
  ciphertext: Uint8Array,
  key: string,
  nonce: string,
  expectedHash?: string,
): Uint8Array {
  if (expectedHash && blobHash(sodium, ciphertext) !== expectedHash.toLowerCase())
    throw new DecryptionError('Media integrity check failed');

  let secretKey: Uint8Array | undefined;
  try {
    secretKey = sodium.from_base64(key);
    return sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(
      null,
      ciphertext,
      null,
      sodium.from_base64(nonce),
      secretKey,
    );
  } catch {
    throw new DecryptionError('Media decryption failed');
  } finally {
    if (secretKey) wipe(secretKey);
  }
}

/** BLAKE2b-256 in lower-case hex. */
export const blobHash = (sodium: Sodium, bytes: Uint8Array): string =>
  sodium.to_hex(sodium.crypto_generichash(32, bytes, null));
