import { createCipheriv, createDecipheriv, createHash, hkdfSync, randomBytes } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';

/**
 * Provides what the app needs from a phone, for a program in Node. Each token has its own folder,
 * because a new token starts as a new device.
 */
export function botDevice(home: string, token: string): typeof thisDevice {
  const folder = path.join(home, createHash('sha256').update(token).digest('hex').slice(0, 16));
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const store = openAlone(path.join(folder, 'device.db'));
  const key = Buffer.from(hkdfSync('sha256', token, '', 'Halu-BotDevice-1', 32));
  return {
    folder,
    values: keptMap(store, 'values', key),
    secrets: keptMap(store, 'secrets', key),
    step: async (work) => work(),
    over: new AbortController().signal,
    // Nobody can tap "Retry" here. In the background, the app retries unsent messages by itself.
    foreground: { isOn: false, listeners: new Set() },
  };
}

/** Locks the store until the process ends. Two programs on one store would use a key twice. */
function openAlone(file: string): DatabaseSync {
  const store = new DatabaseSync(file);
  try {
    store.exec('PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE; COMMIT');
  } catch (error) {
    throw new Error('This bot is already running here.', { cause: error });
  }
  store.exec('CREATE TABLE IF NOT EXISTS maps (name TEXT PRIMARY KEY, sealed BLOB NOT NULL)');
  return store;
}

/** Saved at every change, encrypted with the token's key, because servers have no secure store. */
function keptMap(store: DatabaseSync, name: string, key: Buffer): Map<string, string> {
  const row = store.prepare('SELECT sealed FROM maps WHERE name = ?').get(name);
  const map = new Map<string, string>(row && JSON.parse(unseal(key, row.sealed as Uint8Array)));
  const saving =
    <Values extends unknown[], Result>(change: (...values: Values) => Result) =>
    (...values: Values) => {
      const result = change.apply(map, values);
      store
        .prepare('REPLACE INTO maps VALUES (?, ?)')
        .run(name, seal(key, JSON.stringify([...map])));
      return result;
    };
  return Object.assign(map, { set: saving(map.set), delete: saving(map.delete) });
}

/** Returns the nonce (12 bytes), the tag (16 bytes) and the ciphertext. */
function seal(key: Buffer, text: string): Buffer {
  const nonce = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', key, nonce);
  const sealed = Buffer.concat([cipher.update(text), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
}

function unseal(key: Buffer, sealed: Uint8Array): string {
  const cipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(0, 12));
  cipher.setAuthTag(sealed.subarray(12, 28));
  return Buffer.concat([cipher.update(sealed.subarray(28)), cipher.final()]).toString();
}
