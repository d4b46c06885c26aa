import { cryptoManager } from '@/core/crypto/cryptoManager';
import { type Database, openDatabase, setDatabaseAside } from '@/platform/storage/database';
import { isDamage } from '@/platform/storage/databaseQueue';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { dropSearchIndex } from './searchIndex';

const noteOf = (userId: string) => `halu-began-anew:${userId}`;

/** Whether the account's chats were damaged and left behind, and the person has yet to hear of it. */
export const hasBegunAnew = async (userId: string): Promise<boolean> =>
  (await keyValueStore.getItem(noteOf(userId))) !== null;

export const acceptBeginning = (userId: string): Promise<void> =>
  keyValueStore.removeItem(noteOf(userId));

/**
 * For a closed database that SQLite has called damaged. What it cannot read is set aside, and the
 * next opening begins a new one. That knows no sessions, so others open new ones with this device,
 * and no key is used twice.
 */
export async function replaceIfDamaged(userId: string, name: string): Promise<void> {
  if (await isSound(name)) return;
  // First, so that it is also said when the app ends in between.
  await keyValueStore.setItem(noteOf(userId), '1');
  await setDatabaseAside(name);
}

/** For a database without tables: a device that has used one before has lost its chats. */
export async function noteIfEmptied(userId: string): Promise<void> {
  if (await cryptoManager.hasSessionStoreKey(userId))
    await keyValueStore.setItem(noteOf(userId), '1');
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
