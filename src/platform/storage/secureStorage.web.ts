import { loadOnce } from '@/platform/loadOnce';
import { browserTables } from './browserTables';
import type { SecureStorage } from './secureStorage';

type Sealed = { nonce: Uint8Array<ArrayBuffer>; text: ArrayBuffer };

const { read, change } = browserTables('halu-secure-storage', ['keys', 'values']);

/**
 * Browsers have no secure storage. So values are encrypted with a key that the browser keeps and
 * never reveals. A copy of the stored data is useless without that browser.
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

/** Also authenticates the entry's name, so that a value can't be decrypted under another name. */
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
  // `add` fails if another tab was faster, so a key that is in use is never replaced.
  await change('keys', (keys) => keys.add(key, 'sealing'));
  return key;
});
