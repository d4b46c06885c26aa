import { deleteItemAsync, getItemAsync, setItemAsync } from 'expo-secure-store';
import { keyValueStore } from './keyValueStore';

/**
 * Stores secret texts that never leave this device. Keys consist of letters, digits, ".", "-" and
 * "_".
 */
export interface SecureStorage {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
  keys(): Promise<string[]>;
}

/**
 * The phone's secure storage can't list its keys, so each key is also noted in the key-value store.
 */
const NOTED = 'halu.secret:';

export const secureStorage: SecureStorage = {
  get: (key) => getItemAsync(key),

  async set(key, value) {
    await keyValueStore.setItem(NOTED + key, '1');
    await setItemAsync(key, value);
  },

  async remove(key) {
    await deleteItemAsync(key);
    await keyValueStore.removeItem(NOTED + key);
  },

  async keys() {
    const notes = (await keyValueStore.getAllKeys()).filter((key) => key.startsWith(NOTED));
    return notes.map((note) => note.slice(NOTED.length));
  },
};
