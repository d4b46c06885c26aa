import { loadOnce } from '../loadOnce';
import { type Database, deleteDatabase, openDatabase } from './database';
import { isDamage } from './databaseQueue';

/** Stores texts unencrypted. They survive a restart of the app. */
export interface KeyValueStore {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
  getAllKeys(): Promise<readonly string[]>;
}

export const keyValueStore: KeyValueStore = {
  async getItem(key) {
    const { values } = await load();
    return values.get(key) ?? null;
  },

  async setItem(key, value) {
    const { database, values } = await load();
    await change(database, 'REPLACE INTO entries (key, value) VALUES (?, ?)', [key, value]);
    values.set(key, value);
  },

  async removeItem(key) {
    const { database, values } = await load();
    await change(database, 'DELETE FROM entries WHERE key = ?', [key]);
    values.delete(key);
  },

  async getAllKeys() {
    const { values } = await load();
    return [...values.keys()];
  },
};

const NAME = 'halu_values.db';

/**
 * Uses no write-ahead log, because SQLite can't create one on a full phone, and then couldn't read
 * anything.
 */
const SETTINGS = `
  PRAGMA journal_mode = DELETE;
  -- Deleted drafts are overwritten in the file.
  PRAGMA secure_delete = ON;
  CREATE TABLE IF NOT EXISTS entries (key TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
`;

/** Reads all entries at once, because the first screen needs many of them. */
const load = loadOnce(async () => {
  try {
    return await openAndRead();
  } catch (error) {
    if (!isDamage(error)) throw error;
    console.warn('[KeyValueStore] damaged, starting over:', error);
    await deleteDatabase(NAME);
    return openAndRead();
  }
});

async function openAndRead(): Promise<{ database: Database; values: Map<string, string> }> {
  const database = await openDatabase(NAME);
  try {
    await database.execute(SETTINGS);
    const rows = await database.all<{ key: string; value: string }>('SELECT * FROM entries');
    return { database, values: new Map(rows.map(({ key, value }) => [key, value])) };
  } catch (error) {
    await database.close();
    throw error;
  }
}

async function change(database: Database, sql: string, values: string[]): Promise<void> {
  try {
    await database.run(sql, values);
  } catch {
    // A full phone has no space for the journal file. If this failed, logging out would fail too,
    // and the next start would sign in again.
    await database.execute('PRAGMA journal_mode = MEMORY');
    await database.run(sql, values).finally(() => database.execute('PRAGMA journal_mode = DELETE'));
  }
}
