import type { Sodium } from '@/platform/crypto/sodium';
import { wipe } from './bytes';
import { DecryptionError } from './decryptionErrors';

/**
 * A file that was encrypted in one piece, with its own key. New attachments are sent in chunks.
 * Files whose descriptor has no format version have this older format.
 */
export interface EncryptedBlob {
  ciphertext: Uint8Array;
  key: string;
  nonce: string;
  /** BLAKE2b hash of the ciphertext, in hex. */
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
