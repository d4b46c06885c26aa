export type Value = string | number | null | Uint8Array;

export interface Connection {
  /** Runs one or more statements without values. */
  execute(script: string): Promise<void>;
  all<T>(sql: string, values?: Value[]): Promise<T[]>;
  /** Reads every row, so ask for one only. */
  first<T>(sql: string, values?: Value[]): Promise<T | null>;
  /** Gives the number of rows that an insert, update or delete has changed. */
  run(sql: string, values?: Value[]): Promise<number>;
  /** Runs one statement for each row of values: the fast way to store many, inside a transaction. */
  runMany(sql: string, rows: Value[][]): Promise<void>;
}

export interface Database extends Connection {
  /**
   * Keeps all of the work or nothing. Other statements wait until it is over, so inside it only the
   * given connection may be used: waiting for the database itself would never end.
   */
  transaction<T>(work: (connection: Connection) => Promise<T>): Promise<T>;
  /** Resolves when SQLite calls the file damaged. Most never are. */
  damaged: Promise<void>;
  /** Finishes what was asked before; nothing can be asked afterwards. */
  close(): Promise<void>;
}

/** SQLite as one kind of device offers it. It is asked for one thing at a time. */
export interface Driver {
  execute(script: string): Promise<void>;
  all(sql: string, values: Value[]): Promise<unknown[]>;
  run(sql: string, values: Value[]): Promise<number>;
  runMany(sql: string, rows: Value[][]): Promise<void>;
  close(): Promise<void>;
}

/** Names in use; where the database is closing, the promise of its end. */
const inUse = new Map<string, 'open' | Promise<void>>();

/** A file has one connection: through a second one, statements would slip into transactions. */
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

/** Only what SQLite itself calls so: never a full disk, a lock or a failed read. */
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
    // After some failures, a full disk for one, SQLite has rolled back by itself and refuses.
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

/** One thing after another, in the order in which they were asked for. */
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

  /** Resolves once everything that was added is done; nothing can be added from now on. */
  end(): Promise<unknown> {
    this.#ended = true;
    return this.#last;
  }
}
