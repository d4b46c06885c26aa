import { deleteDatabaseAsync, openDatabaseAsync } from 'expo-sqlite';
import { type Database, openQueued } from './databaseQueue';
import { documentFolder } from './files';

export type { Connection, Database, Value } from './databaseQueue';

/** How many rows of a batch are stored before the screen can update again. */
const ROWS_AT_ONCE = 50;

export const openDatabase = (name: string): Promise<Database> =>
  openQueued(name, async () => {
    const native = await openDatabaseAsync(name);
    return {
      execute: (script) => native.execAsync(script),
      all: (sql, values) => native.getAllAsync(sql, values),
      run: async (sql, values) => (await native.runAsync(sql, values)).changes,
      async runMany(sql, rows) {
        const statement = await native.prepareAsync(sql);
        try {
          for (const [index, row] of rows.entries()) {
            // `executeAsync` uses another thread, which takes longer than storing the row. So use
            // it only now and then, to let the screen update. A timer wouldn't do, because timers
            // don't run in the background, and the transaction would stay open.
            if (index % ROWS_AT_ONCE === ROWS_AT_ONCE - 1) await statement.executeAsync(row);
            else statement.executeSync(row);
          }
        } finally {
          await statement.finalizeAsync();
        }
      },
      close: () => native.closeAsync(),
    };
  });

/** False in a browser window that can't store files, such as a private one. */
export const canKeepDatabases = async (): Promise<boolean> => true;

/** Deletes a closed database with SQLite's extra files, and the damaged copy that was set aside. */
export async function deleteDatabase(name: string): Promise<void> {
  await deleteDatabaseAsync(name);
  await deleteSetAside(name);
}

/**
 * Renames a closed, damaged database, so that the next one with this name starts empty. Only the
 * last damaged one is kept.
 */
export async function setDatabaseAside(name: string): Promise<void> {
  await deleteSetAside(name);
  // Move the write-ahead log last. Without its log, the database would open in an older state, and
  // an encrypted session would use the same key twice. SQLite deletes a log without a database.
  for (const ending of ['', '-wal']) {
    const file = folder.file(name + ending);
    if (file.exists) await folder.file(`${name}.damaged${ending}`).moveFrom(file.uri);
  }
}

/** Opens the damaged database that was set aside last, or returns null if there is none. */
export const openSetAside = async (name: string): Promise<Database | null> =>
  folder.file(`${name}.damaged`).exists ? openDatabase(`${name}.damaged`) : null;

/** The folder in which the SQLite package stores databases. */
const folder = documentFolder.folder('SQLite');

async function deleteSetAside(name: string): Promise<void> {
  for (const ending of ['', '-wal', '-shm']) await folder.file(`${name}.damaged${ending}`).delete();
}
