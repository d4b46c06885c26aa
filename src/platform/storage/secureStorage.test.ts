/*
 * Checks that reading a secret restores its lost note in the key-value store, with a map in place
 * of the phone's secure store.
 */
import { expect, test, vi } from 'vitest';
import { keyValueStore } from './keyValueStore';
import { secureStorage } from './secureStorage.ts';

const secrets = new Map<string, string>();
vi.mock('expo-secure-store', () => ({
  getItemAsync: async (key: string) => secrets.get(key) ?? null,
  setItemAsync: async (key: string, value: string) => void secrets.set(key, value),
}));
vi.mock('@/platform/calls/inBackground', () => ({}));

test('secrets in use can be found for erasing, even after the key-value store was damaged', async () => {
  await secureStorage.set('identity', 'private');
  // This removes the note that `set` made, but not the secret. The `get` below notes the key
  // again, which `keys` relies on.
  for (const key of await keyValueStore.getAllKeys()) await keyValueStore.removeItem(key);
  expect(await secureStorage.get('identity')).toBe('private');
  expect(await secureStorage.get('unknown')).toBeNull();
  expect(await secureStorage.keys()).toEqual(['identity']);
});
