/*
 * Encrypts 1000 bytes with the real libsodium, then checks which of its two errors `decryptBlob`
 * reports for altered input.
 */
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import { decryptBlob, encryptBlob } from './blob';
import { DecryptionError } from './decryptionErrors';

const sodium = await getSodium();
const plaintext = Uint8Array.from({ length: 1000 }, (_, i) => i);

test('a blob is decrypted with its key, after its hash was checked', () => {
  const { ciphertext, key, nonce, hash } = encryptBlob(sodium, plaintext);
  expect(hash).toMatch(/^[0-9a-f]{64}$/);
  // The hash is compared in lower case, and without one the check is skipped.
  for (const expected of [hash, hash.toUpperCase(), '', undefined])
    expect(decryptBlob(sodium, ciphertext, key, nonce, expected)).toEqual(plaintext);

  const damaged = ciphertext.with(5, (ciphertext[5] ?? 0) ^ 1);
  const failure = (message: string) => new DecryptionError(message);
  // The hash is checked before the key is decoded, so the malformed key doesn't matter here.
  expect(() => decryptBlob(sodium, damaged, 'no key', nonce, hash)).toThrow(
    failure('Media integrity check failed'),
  );
  // Without a hash, the cipher's own authentication tag reveals the flipped bit.
  expect(() => decryptBlob(sodium, damaged, key, nonce)).toThrow(
    failure('Media decryption failed'),
  );
  expect(() => decryptBlob(sodium, ciphertext, key, 'no nonce')).toThrow(
    failure('Media decryption failed'),
  );
});
