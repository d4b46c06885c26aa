import { deleteItemAsync, getItemAsync, setItemAsync } from 'expo-secure-store';

/** Texts that never leave this device. Keys consist of letters, digits, ".", "-" and "_". */
export interface SecureStorage {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
}

export const secureStorage: SecureStorage = {
  get: (key) => getItemAsync(key),
  set: (key, value) => setItemAsync(key, value),
  remove: (key) => deleteItemAsync(key),
};
