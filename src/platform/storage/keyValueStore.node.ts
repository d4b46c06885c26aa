/*
 * Keeps entries in the `values` map of `thisDevice`, passing each operation through `step`, and
 * returns null for a missing key.
 */
import type { KeyValueStore } from './keyValueStore';

export const keyValueStore: KeyValueStore = {
  getItem: (key) => thisDevice.step(() => thisDevice.values.get(key) ?? null),
  setItem: (key, value) => thisDevice.step(() => void thisDevice.values.set(key, value)),
  removeItem: (key) => thisDevice.step(() => void thisDevice.values.delete(key)),
  getAllKeys: () => thisDevice.step(() => [...thisDevice.values.keys()]),
};
