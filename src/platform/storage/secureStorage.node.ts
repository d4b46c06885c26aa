/*
 * Keeps secrets in the `secrets` map of `thisDevice`, and throws for keys that don't pass
 * `allowed`.
 */
import type { SecureStorage } from './secureStorage';

export const secureStorage: SecureStorage = {
  get: (key) => thisDevice.step(() => thisDevice.secrets.get(allowed(key)) ?? null),
  set: (key, value) => thisDevice.step(() => void thisDevice.secrets.set(allowed(key), value)),
  remove: (key) => thisDevice.step(() => void thisDevice.secrets.delete(allowed(key))),
  keys: () => thisDevice.step(() => [...thisDevice.secrets.keys()]),
};

/**
 * Needs at least one character, so an empty key is refused, as is one with a colon or space.
 */
function allowed(key: string) {
  if (/^[\w.-]+$/.test(key)) return key;
  throw new Error(`The phone's secure store refuses the key "${key}"`);
}
