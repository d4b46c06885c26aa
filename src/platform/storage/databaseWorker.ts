import '../inWorker';
import init, { type Database, type SAHPoolUtil } from '@sqlite.org/sqlite-wasm';
import wasm from '@sqlite.org/sqlite-wasm/sqlite3.wasm';
import type { Value } from './databaseQueue';

/** Enough for a database and SQLite's extra files. */
const FILES = 6;
const HANDOVER_MS = 10_000;
/** The errors for files in use: the first in Chromium and Firefox, the second in Safari. */
const FILES_TAKEN = ['NoModificationAllowedError', 'InvalidStateError'];
const ASK_FOR_FILES_MS = 4 * 60_000;

/**
 * Each worker opens one database, whose files have their own folder in the browser's private
 * storage.
 */
let files: SAHPoolUtil;
let database: Database;
let sqlite: Sqlite;

const tasks = {
  async start() {
    sqlite = await startSqlite({ locateFile: () => wasm });
  },

  async open(name: string, directory: string) {
    files = await takeFiles(name, directory);
    // If an earlier page was closed while it created the files, some are missing, and SQLite would
    // fail when it needs them.
    await files.reserveMinimumCapacity(FILES);
    database = new files.OpfsSAHPoolDb(`/${name}`);
    // Must be the first statement. Otherwise a file in WAL mode can't be opened, because there is
    // no shared memory.
    database.exec('PRAGMA locking_mode = exclusive');
    // In a private window, Chromium deletes files, even open ones, if nothing has listed them for
    // ten minutes.
    setInterval(listFiles, ASK_FOR_FILES_MS);
  },

  execute(script: string) {
    database.exec(script);
  },

  all: (sql: string, values: Value[]) =>
    database.exec({ sql, bind: bound(values), rowMode: 'object', returnValue: 'resultRows' }),

  run(sql: string, values: Value[]) {
    database.exec({ sql, bind: bound(values) });
    return database.changes();
  },

  runMany(sql: string, rows: Value[][]) {
    const statement = database.prepare(sql);
    try {
      for (const row of rows) statement.bind(row).stepReset();
    } finally {
      statement.finalize();
    }
  },

  close() {
    database.close();
    files.pauseVfs();
  },
};

export type Task = keyof typeof tasks;
export type Answer = { result: unknown } | { failure: string };

self.onmessage = async ({ data: [task, ...values] }: MessageEvent<[Task, ...unknown[]]>) => {
  try {
    const work = tasks[task] as (...values: unknown[]) => unknown;
    self.postMessage({ result: await work(...values) } satisfies Answer);
  } catch (error) {
    self.postMessage({ failure: reasonOf(error, task) } satisfies Answer);
  }
};

/** When the browser's storage is full, SQLite only reports a failed write. This adds the reason. */
function reasonOf(error: unknown, task: Task): string {
  const isFull = task !== 'all' && /disk I\/O error/.test(String(error));
  return isFull ? `${error}: database or disk is full` : String(error);
}

/**
 * Opens the database's files. Retries for a while, because the previous page's worker may still
 * hold them.
 */
async function takeFiles(name: string, directory: string): Promise<SAHPoolUtil> {
  const deadline = Date.now() + HANDOVER_MS;
  const options = {
    name,
    directory,
    // Otherwise a failure here would delete files that another worker has open.
    preserveOnInitFailure: true,
    // Missing in the package's types.
    forceReinitIfPreviouslyFailed: true,
    verbosity: 0,
  };
  for (;;) {
    try {
      return await sqlite.installOpfsSAHPoolVfs(options);
    } catch (error) {
      const isTaken = error instanceof DOMException && FILES_TAKEN.includes(error.name);
      if (!isTaken || Date.now() > deadline) throw error;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  }
}

async function listFiles() {
  const folder = await navigator.storage.getDirectory();
  await folder.keys().next();
}

/** SQLite refuses an empty list for a statement without parameters. */
const bound = (values: Value[]) => (values.length > 0 ? values : undefined);

type Sqlite = Awaited<ReturnType<typeof init>>;
const startSqlite: (options: { locateFile(): string }) => Promise<Sqlite> = init;
