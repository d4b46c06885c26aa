import { loadOnce } from './loadOnce';
import type { SecureStorage } from './secureStorage';

/**
 * A browser has no key store. Values are sealed under a key that it keeps and uses for us but
 * hands out to nobody, so a copy of the stored data is worth nothing elsewhere.
 */
export const secureStorage: SecureStorage = {
  async get(key) {
    const sealed = await access<Sealed | undefined>('values', 'readonly', (store) =>
      store.get(key),
    );
    if (!sealed) return null;
    const bytes = await crypto.subtle.decrypt(
      cipher(key, sealed.nonce),
      await sealingKey(),
      sealed.text,
    );
    return new TextDecoder().decode(bytes);
  },

  async set(key, value) {
    const nonce = crypto.getRandomValues(new Uint8Array(12));
    const text = await crypto.subtle.encrypt(
      cipher(key, nonce),
      await sealingKey(),
      new TextEncoder().encode(value),
    );
    await access('values', 'readwrite', (store) => store.put({ nonce, text }, key));
  },

  async remove(key) {
    await access('values', 'readwrite', (store) => store.delete(key));
  },
};

type Sealed = { nonce: Uint8Array<ArrayBuffer>; text: ArrayBuffer };

/** The name is authenticated too: a value moved to another name does not open. */
const cipher = (name: string, nonce: Uint8Array<ArrayBuffer>) => ({
  name: 'AES-GCM',
  iv: nonce,
  additionalData: new TextEncoder().encode(name),
});

const sealingKey = loadOnce(async () => {
  const kept = await access<CryptoKey | undefined>('keys', 'readonly', (store) =>
    store.get('sealing'),
  );
  if (kept) return kept;
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  // Adding fails where another tab was faster, so no key that is in use is ever replaced.
  await access('keys', 'readwrite', (store) => store.add(key, 'sealing'));
  return key;
});

async function access<T>(
  name: 'keys' | 'values',
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest,
): Promise<T> {
  // Strict: a key that was said to be stored survives a power cut.
  const transaction = (await openStores()).transaction(name, mode, { durability: 'strict' });
  const request = ask(transaction.objectStore(name));
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve(request.result);
    transaction.onabort = () => reject(transaction.error);
  });
}

const openStores = loadOnce(
  () =>
    new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open('halu-secure-storage', 1);
      request.onupgradeneeded = () => {
        request.result.createObjectStore('keys');
        request.result.createObjectStore('values');
      };
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    }),
);
