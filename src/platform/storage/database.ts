import { deleteDatabaseAsync, openDatabaseAsync } from 'expo-sqlite';
import { type Database, openQueued } from './databaseQueue';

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

/** One that is closed, with what SQLite keeps beside it. */
export const deleteDatabase = (name: string): Promise<void> => deleteDatabaseAsync(name);
