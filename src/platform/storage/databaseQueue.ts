export type Value = string | number | null | Uint8Array;

export interface Connection {
  /** Runs one or more statements without parameters. */
  execute(script: string): Promise<void>;
  all<T>(sql: string, values?: Value[]): Promise<T[]>;
  /** Returns the first row, or null. Reads all rows of the result, so select only one. */
  first<T>(sql: string, values?: Value[]): Promise<T | null>;
  /** Returns the number of inserted, updated or deleted rows. */
  run(sql: string, values?: Value[]): Promise<number>;
  /**
   * Runs a statement once for each row of values. Inside a transaction, this is the fast way to
   * store many rows.
   */
  runMany(sql: string, rows: Value[][]): Promise<void>;
}

export interface Database extends Connection {
  /**
   * Stores all changes of `work` or none. Other statements wait until the transaction ends, so
   * `work` must only use the given connection. Waiting for the database itself would never end.
   */
  transaction<T>(work: (connection: Connection) => Promise<T>): Promise<T>;
  /**
   * Resolves when SQLite reports that the file is damaged. For most databases, this never happens.
   */
  damaged: Promise<void>;
  /** Finishes earlier statements, and refuses later ones. */
  close(): Promise<void>;
}

/** SQLite on one platform. It gets only one request at a time. */
export interface Driver {
  execute(script: string): Promise<void>;
  all(sql: string, values: Value[]): Promise<unknown[]>;
  run(sql: string, values: Value[]): Promise<number>;
  runMany(sql: string, rows: Value[][]): Promise<void>;
  close(): Promise<void>;
}

/**
 * The names of open databases. For a database that is closing, a promise that resolves when it is
 * closed.
 */
const inUse = new Map<string, 'open' | Promise<void>>();

/**
 * Opens a database with a queue for its statements. Each file has only one connection, because
 * statements from a second one could end up inside a transaction.
 */
export async function openQueued(name: string, open: () => Promise<Driver>): Promise<Database> {
  const earlier = inUse.get(name);
  if (earlier === 'open') throw new Error(`The database ${name} is already open`);
  inUse.set(name, 'open');
  try {
    await earlier;
    const driver = await open();
    let tell = () => {};
    const damaged = new Promise<void>((resolve) => {
      tell = resolve;
    });
    const queue = new Queue('The database is closed', (error) => isDamage(error) && tell());
    let closing: Promise<void> | undefined;
    return {
      ...connect(driver, queue),
      damaged,
      transaction: (work) => queue.add(() => runTransaction(driver, work)),
      close() {
        if (closing) return closing;
        closing = queue.end().then(() => driver.close());
        const closed = closing.catch(() => {});
        inUse.set(name, closed);
        return closing;
      },
    };
  } catch (error) {
    inUse.delete(name);
    throw error;
  }
}

/** Whether SQLite reports a damaged file. A full disk, a lock or a failed read doesn't count. */
export const isDamage = (error: unknown): boolean =>
  /disk image is malformed|malformed database schema|file is not a database|fts5: corruption/.test(
    String(error),
  );

async function runTransaction<T>(driver: Driver, work: (connection: Connection) => Promise<T>) {
  const queue = new Queue('The transaction is over');
  await driver.execute('BEGIN');
  try {
    const result = await work(connect(driver, queue));
    await queue.end();
    await driver.execute('COMMIT');
    return result;
  } catch (error) {
    await queue.end();
    // After some errors, such as a full disk, SQLite has already rolled back, and this statement
    // fails.
    await driver.execute('ROLLBACK').catch(() => {});
    throw error;
  }
}

const connect = (driver: Driver, queue: Queue): Connection => ({
  execute: (script) => queue.add(() => driver.execute(script)),
  all: <T>(sql: string, values: Value[] = []) =>
    queue.add(() => driver.all(sql, values) as Promise<T[]>),
  first: <T>(sql: string, values: Value[] = []) =>
    queue.add(async () => ((await driver.all(sql, values))[0] as T | undefined) ?? null),
  run: (sql, values = []) => queue.add(() => driver.run(sql, values)),
  runMany: (sql, rows) => queue.add(() => driver.runMany(sql, rows)),
});

/** Runs tasks one at a time, in the order in which they were added. */
class Queue {
  #last: Promise<unknown> = Promise.resolve();
  #ended = false;
  readonly #refusal: string;
  readonly #onFailure: (error: unknown) => void;

  constructor(refusal: string, onFailure = (_error: unknown): void => {}) {
    this.#refusal = refusal;
    this.#onFailure = onFailure;
  }

  add<T>(work: () => Promise<T>): Promise<T> {
    if (this.#ended) return Promise.reject(new Error(this.#refusal));
    const result = this.#last.then(work);
    this.#last = result.catch(this.#onFailure);
    return result;
  }

  /** Refuses new tasks, and resolves when all earlier ones are done. */
  end(): Promise<unknown> {
    this.#ended = true;
    return this.#last;
  }
}
