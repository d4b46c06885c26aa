import { cryptoManager } from '@/core/crypto/cryptoManager';
import {
  type Connection,
  type Database,
  openDatabase,
  openSetAside,
  setDatabaseAside,
} from '@/platform/storage/database';
import { isDamage } from '@/platform/storage/databaseQueue';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { recoverRows } from './recoverRows';
import { dropSearchIndex } from './searchIndex';

/** The note's value while rows of the damaged database may still be recovered. */
const SET_ASIDE = 'set aside';

const noteOf = (userId: string) => `halu-began-anew:${userId}`;

/** Whether messages were lost with a damaged database, and the person has not been told yet. */
export const hasLostChats = async (userId: string): Promise<boolean> =>
  (await keyValueStore.getItem(noteOf(userId))) !== null;

export const dismissLostChats = (userId: string): Promise<void> =>
  keyValueStore.removeItem(noteOf(userId));

/**
 * Sets a closed database aside if it is damaged. When the account's database is opened next, a new
 * one is created with all rows that can still be read. Sessions are not copied, so other devices
 * start new ones with this device, and no key is used twice.
 */
export async function replaceIfDamaged(userId: string, name: string): Promise<void> {
  if (await isSound(name)) return;
  // Store the note first, so that the person is told even if the app is killed in between.
  await keyValueStore.setItem(noteOf(userId), SET_ASIDE);
  await setDatabaseAside(name);
}

/**
 * Copies rows from the database that was set aside to a new one. Call it in the transaction that
 * creates the tables, so that the next start retries if the app is killed. Returns true if
 * everything was recovered.
 */
export async function recoverChats(
  userId: string,
  name: string,
  connection: Connection,
): Promise<boolean> {
  const note = noteOf(userId);
  if ((await keyValueStore.getItem(note)) !== SET_ASIDE) {
    // If this device has used a database before, its chats are lost.
    if (await cryptoManager.hasSessionStoreKey(userId)) await keyValueStore.setItem(note, '1');
    return false;
  }
  const damaged = await openSetAside(name);
  try {
    return damaged !== null && (await recoverRows(damaged, connection));
  } finally {
    await damaged?.close();
  }
}

async function isSound(name: string): Promise<boolean> {
  let database: Database | undefined;
  try {
    database = await openDatabase(name);
    // Drop the search index first. SQLite also reports damage if only the index doesn't match, and
    // the index can be rebuilt.
    await dropSearchIndex(database);
    const [row] = await database.all<object>('PRAGMA integrity_check(1)');
    return Object.values(row ?? {})[0] === 'ok';
  } catch (error) {
    if (isDamage(error)) return false;
    throw error;
  } finally {
    await database?.close();
  }
}
