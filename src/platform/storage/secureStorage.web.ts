import { loadOnce } from '@/platform/loadOnce';
import { browserTables } from './browserTables';
import type { SecureStorage } from './secureStorage';

type Sealed = { nonce: Uint8Array<ArrayBuffer>; text: ArrayBuffer };

const { read, change } = browserTables('halu-secure-storage', ['keys', 'values']);

/**
 * A browser has no key store. Values are sealed under a key that it keeps and uses for us but
 * hands out to nobody, so a copy of the stored data is worth nothing elsewhere.
 */
export const secureStorage: SecureStorage = {
  async get(key) {
    const sealed: Sealed | undefined = await read('values', (values) => values.get(key));
    if (!sealed) return null;
    const algorithm = cipher(key, sealed.nonce);
    const text = await crypto.subtle.decrypt(algorithm, await sealingKey(), sealed.text);
    return new TextDecoder().decode(text);
  },

  async set(key, value) {
    const nonce = crypto.getRandomValues(new Uint8Array(12));
    const bytes = new TextEncoder().encode(value);
    const text = await crypto.subtle.encrypt(cipher(key, nonce), await sealingKey(), bytes);
    await change('values', (values) => values.put({ nonce, text } satisfies Sealed, key));
  },

  async remove(key) {
    await change('values', (values) => values.delete(key));
  },

  keys: async () => (await read('values', (values) => values.getAllKeys())).map(String),
};

/** The name is authenticated too: a value moved to another name does not open. */
const cipher = (name: string, nonce: Uint8Array<ArrayBuffer>) => ({
  name: 'AES-GCM',
  iv: nonce,
  additionalData: new TextEncoder().encode(name),
});

const sealingKey = loadOnce(async () => {
  const kept: CryptoKey | undefined = await read('keys', (keys) => keys.get('sealing'));
  if (kept) return kept;
  const algorithm = { name: 'AES-GCM', length: 256 };
  const key = await crypto.subtle.generateKey(algorithm, false, ['encrypt', 'decrypt']);
  // Adding fails where another tab was faster, so no key that is in use is ever replaced.
  await change('keys', (keys) => keys.add(key, 'sealing'));
  return key;
});
