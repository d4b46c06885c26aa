import AsyncStorage from '@react-native-async-storage/async-storage';

/** Texts that outlive the app, in the clear. Persisted stores and the backend client take it as it is. */
export interface KeyValueStore {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
  getAllKeys(): Promise<readonly string[]>;
}

export const keyValueStore: KeyValueStore = AsyncStorage;
