import { deleteItemAsync, getItemAsync, setItemAsync } from 'expo-secure-store';
import { keepTimersRunning } from '@/platform/calls/inBackground';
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
/**
 * Pauses between attempts to read. Android's key store can fail for a moment. When the app starts,
 * that would otherwise show the sign-in screen, or delay new messages by half a minute.
 */
const RETRY_PAUSES_MS = [50, 200, 800];

export const secureStorage: SecureStorage = {
  async get(key) {
    // Check this first. If the secret is being removed, it must not be noted again.
    const isNoted = (await keyValueStore.getItem(NOTED + key)) !== null;
    const value = await read(key, RETRY_PAUSES_MS);
    // The notes may have been lost with a damaged key-value store.
    if (value !== null && !isNoted) await note(key).catch(() => {});
    return value;
  },

  async set(key, value) {
    await note(key);
    await setItemAsync(key, value);
  },

  async remove(key) {
    await deleteItemAsync(key);
    await keyValueStore.removeItem(NOTED + key);
  },

  async keys() {
    const notes = (await keyValueStore.getAllKeys()).filter((key) => key.startsWith(NOTED));
    return notes.map((name) => name.slice(NOTED.length));
  },
};

const note = (key: string): Promise<void> => keyValueStore.setItem(NOTED + key, '1');

async function read(key: string, [pauseMs, ...pauses]: number[]): Promise<string | null> {
  try {
    return await getItemAsync(key);
  } catch (error) {
    if (pauseMs === undefined) throw error;
    // A push may have started the app in the background, where Android stops timers.
    const letTimersRest = keepTimersRunning();
    await new Promise((resolve) => setTimeout(resolve, pauseMs));
    letTimersRest();
    return read(key, pauses);
  }
}
