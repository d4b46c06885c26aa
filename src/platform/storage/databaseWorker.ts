import '../inWorker';
import init, { type Database, type SAHPoolUtil } from '@sqlite.org/sqlite-wasm';
import wasm from '@sqlite.org/sqlite-wasm/sqlite3.wasm';
import type { Value } from './databaseQueue';

/** Enough for a database and what SQLite keeps beside it. */
const FILES = 6;
const HANDOVER_MS = 10_000;
/** In the words of Chromium and Firefox, and of Safari. */
const FILES_TAKEN = ['NoModificationAllowedError', 'InvalidStateError'];
const ASK_FOR_FILES_MS = 4 * 60_000;

/** One worker holds one database; its files have a folder of their own in private storage. */
let files: SAHPoolUtil;
let database: Database;
let sqlite: Sqlite;

const tasks = {
  async start() {
    sqlite = await startSqlite({ locateFile: () => wasm });
  },

  async open(name: string, directory: string) {
    files = await takeFiles(name, directory);
    // A page that was closed while they were made has left fewer, and the next one would fail.
    await files.reserveMinimumCapacity(FILES);
    database = new files.OpfsSAHPoolDb(`/${name}`);
    // Has to come first, or a file in WAL mode does not open: there is no memory to share.
    database.exec('PRAGMA locking_mode = exclusive');
    // Chromium forgets the files of a private window, even open ones, after ten minutes in which
    // nobody has asked what there is.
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

/** When the browser's storage is full, SQLite only reports that writing failed. */
function reasonOf(error: unknown, task: Task): string {
  const isFull = task !== 'all' && /disk I\/O error/.test(String(error));
  return isFull ? `${error}: database or disk is full` : String(error);
}

/** The worker of the page before this one may need a moment to let go of them. */
async function takeFiles(name: string, directory: string): Promise<SAHPoolUtil> {
  const deadline = Date.now() + HANDOVER_MS;
  const options = {
    name,
    directory,
    // Whoever has the files open keeps them: without this, failing here would delete them.
    preserveOnInitFailure: true,
    // These two the package's types leave out.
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

/** An empty list for a statement without parameters is refused. */
const bound = (values: Value[]) => (values.length > 0 ? values : undefined);

type Sqlite = Awaited<ReturnType<typeof init>>;
const startSqlite: (options: { locateFile(): string }) => Promise<Sqlite> = init;
