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
 * For a closed database that SQLite has called damaged. It is set aside, and the next opening makes
 * a new one with all rows that can still be read. That knows no sessions, so others open new ones
 * with this device, and no key is used twice.
 */
export async function replaceIfDamaged(userId: string, name: string): Promise<void> {
  if (await isSound(name)) return;
  // First, so that it is also said when the app ends in between.
  await keyValueStore.setItem(noteOf(userId), SET_ASIDE);
  await setDatabaseAside(name);
}

/**
 * For a new database, in the transaction that makes its tables: if the app ends, the next opening
 * tries again. Returns true if everything was recovered from the database before it.
 */
export async function recoverChats(
  userId: string,
  name: string,
  connection: Connection,
): Promise<boolean> {
  const note = noteOf(userId);
  if ((await keyValueStore.getItem(note)) !== SET_ASIDE) {
    // A device that has used a database before has lost its chats.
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
    // SQLite says the same of a search index that does not fit, and that is built anew.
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
