import { deleteDatabaseAsync, openDatabaseAsync } from 'expo-sqlite';
import { type Database, openQueued } from './databaseQueue';
import { documentFolder } from './files';

export type { Connection, Database, Value } from './databaseQueue';

/** Rows of one batch that are stored before the screen gets its turn again. */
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
            // A thread of its own for each row would cost more than the row. The pause between them
            // is no timer: none runs in the background, and the transaction would stay open.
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

/** False in a browser's window that keeps no files. */
export const canKeepDatabases = async (): Promise<boolean> => true;

/** One that is closed, with what SQLite keeps beside it and what was set aside. */
export async function deleteDatabase(name: string): Promise<void> {
  await deleteDatabaseAsync(name);
  await deleteSetAside(name);
}

/** Keeps a damaged one that is closed, so that the next one of its name is new. Only the last stays. */
export async function setDatabaseAside(name: string): Promise<void> {
  await deleteSetAside(name);
  // The log goes last: without it, the file would open as it was some time ago, and a session would
  // use the same key twice. A log without its file is thrown away by SQLite.
  for (const ending of ['', '-wal']) {
    const file = folder.file(name + ending);
    if (file.exists) await folder.file(`${name}.damaged${ending}`).moveFrom(file.uri);
  }
}

/** The damaged one that was set aside last. */
export const openSetAside = async (name: string): Promise<Database | null> =>
  folder.file(`${name}.damaged`).exists ? openDatabase(`${name}.damaged`) : null;

/** Where the package keeps databases. */
const folder = documentFolder.folder('SQLite');

async function deleteSetAside(name: string): Promise<void> {
  for (const ending of ['', '-wal', '-shm']) await folder.file(`${name}.damaged${ending}`).delete();
}
