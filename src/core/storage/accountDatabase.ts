import { type Connection, type Database, openDatabase } from '@/platform/storage/database';
import { isDamage } from '@/platform/storage/databaseQueue';
import { dismissLostChats, recoverChats, replaceIfDamaged } from './damagedDatabase';
import { makeFirstRelease } from './firstRelease';
import { createSearchIndex } from './searchIndex';

export interface AccountDatabase extends Database {
  /** False if SQLite was built without full-text search. */
  isFtsAvailable: boolean;
}

const SETTINGS = `
  PRAGMA journal_mode = WAL;
  -- If a power cut lost the state of a session, the same key would be used for two messages.
  PRAGMA synchronous = FULL;
  -- Deleted texts are overwritten in the file.
  PRAGMA secure_delete = ON;
  -- Replacing a row also runs the triggers for deleting it, which update the search index.
  PRAGMA recursive_triggers = ON;
`;

/**
 * Changes since the first release, in order. Each step runs once, on old and new phones alike.
 * Never edit a step that was released.
 */
const LATER_STEPS: string[] = [];

export const databaseNameOf = (userId: string): string =>
  `halu_${userId.replace(/[^a-zA-Z0-9-]/g, '')}.db`;

export async function openAccountDatabase(userId: string): Promise<AccountDatabase> {
  const name = databaseNameOf(userId);
  try {
    return await openUpToDate(userId, name);
  } catch (error) {
    if (!isDamage(error)) throw error;
    console.warn('[AccountDatabase] damaged:', error);
    await replaceIfDamaged(userId, name);
    return openUpToDate(userId, name);
  }
}

async function openUpToDate(userId: string, name: string): Promise<AccountDatabase> {
  const database = await openDatabase(name);
  try {
    await database.execute(SETTINGS);
    let isRecovered = false;
    const isFtsAvailable = await database.transaction(async (connection) => {
      const isNew = await bringUpToDate(connection);
      if (isNew) isRecovered = await recoverChats(userId, name, connection);
      return createSearchIndex(connection);
    });
    if (isRecovered) await dismissLostChats(userId);
    return { ...database, isFtsAvailable };
  } catch (error) {
    await database.close();
    throw error;
  }
}

/** Returns true for a new database. */
async function bringUpToDate(connection: Connection): Promise<boolean> {
  const row = await connection.first<{ user_version: number }>('PRAGMA user_version');
  const version = row?.user_version ?? 0;
  // Never run this after a later step, because it would bring back what that step drops or renames.
  if (version <= 1) await makeFirstRelease(connection);
  // Don't write this at each start. A full phone refuses to write, and would then show no chats.
  if (version === 0) await connection.execute('PRAGMA user_version = 1');
  for (const [index, step] of LATER_STEPS.entries()) {
    const next = index + 2;
    if (version < next) await connection.execute(`${step}; PRAGMA user_version = ${next};`);
  }
  return version === 0;
}
