/*
 * Runs the app's databases on Node's built-in SQLite. Statements pass through the queue of
 * `openQueued`, then through `thisDevice.step`, which wraps the synchronous calls. Files lie in
 * the folder of `thisDevice`, and a damaged database continues there under a second name.
 */
import { existsSync, renameSync, rmSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { type Database, openQueued, type Value } from './databaseQueue';

export const openDatabase = (name: string): Promise<Database> =>
  openQueued(name, async () => {
    const native = await thisDevice.step(() => {
      const opened = new DatabaseSync(pathOf(name));
      // When the app is killed, its file is closed, which rolls back an open transaction.
      thisDevice.over.addEventListener('abort', () => opened.isOpen && opened.close());
      return opened;
    });
    return {
      execute: (script) => thisDevice.step(() => native.exec(script)),
      // Spreading turns rows into ordinary objects, because node:sqlite creates them without a
      // prototype and strict comparisons would notice.
      all: (sql, values) =>
        thisDevice.step(() =>
          native
            .prepare(sql)
            .all(...values.map(bound))
            .map((row) => ({ ...row })),
        ),
      run: (sql, values) =>
        thisDevice.step(() => Number(native.prepare(sql).run(...values.map(bound)).changes)),
      runMany: (sql, rows) =>
        thisDevice.step(() => {
          // Prepared once for all rows. It starts no transaction, so when a row fails, the earlier
          // ones stay unless the caller opened one.
          const statement = native.prepare(sql);
          for (const row of rows) statement.run(...row.map(bound));
        }),
      close: () => thisDevice.step(() => native.close()),
    };
  });

/**
 * The copy is queued under its own name, so it can be open beside its successor.
 */
export const openSetAside = async (name: string): Promise<Database | null> =>
  existsSync(pathOf(`${name}.damaged`)) ? openDatabase(`${name}.damaged`) : null;

export const canKeepDatabases = async (): Promise<boolean> => true;

export const deleteDatabase = (name: string): Promise<void> =>
  thisDevice.step(() => {
    for (const file of [name, `${name}.damaged`])
      for (const ending of ['', '-wal', '-shm']) rmSync(pathOf(file + ending), { force: true });
  });

export const setDatabaseAside = (name: string): Promise<void> =>
  thisDevice.step(() => {
    // The log has to move along, as it can hold changes that the main file lacks. SQLite rebuilds
    // "-shm" itself.
    for (const ending of ['', '-wal'])
      if (existsSync(pathOf(name + ending)))
        renameSync(pathOf(name + ending), pathOf(`${name}.damaged${ending}`));
  });

const pathOf = (file: string) => path.join(thisDevice.folder, file);

/**
 * Node stores the number 5 as 5.0. Phones and browsers store it as 5, as Node does for a `BigInt`.
 */
const bound = (value: Value) => (Number.isSafeInteger(value) ? BigInt(value as number) : value);
