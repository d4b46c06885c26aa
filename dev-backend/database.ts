import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import pg from 'pg';

export type Role = 'anon' | 'authenticated' | 'service_role';

/** Who asks: the content of a checked access token. */
export interface Claims {
  role: Role;
  sub?: string;
  session_id?: string;
  exp?: number;
  [claim: string]: unknown;
}

export interface Statement {
  text: string;
  values?: unknown[];
  /** Nothing that it calls can write or lock. */
  isReadOnly?: boolean;
  /** Comes before it in the same transaction, and can refuse it. */
  first?: Statement | null;
}

export type Rows = Record<string, unknown>[];
export type Query = <Row = Record<string, unknown>>(
  text: string,
  values?: unknown[],
) => Promise<Row[]>;

const BOOTSTRAP = path.resolve(import.meta.dirname, 'bootstrap');
const MIGRATIONS = path.resolve(import.meta.dirname, '../supabase/migrations');
const TIME_LIMIT = '8s';

/**
 * The only way to the data. A request runs as its caller (`asCaller`, `queryAsCaller`), so what
 * it may do is decided by rights and row rules; `asOwner` serves accounts, jobs and deliveries.
 */
export class Database {
  readonly url: string;
  #callers: pg.Pool;
  #owner: pg.Pool;

  constructor(url: string) {
    this.url = url;
    this.#callers = pool(loginAs(url, 'authenticator'), 20);
    this.#owner = pool(loginAs(url, 'postgres'), 8);
  }

  /** One transaction with the caller's rights. */
  async asCaller<T>(
    claims: Claims,
    run: (query: Query) => Promise<T>,
    isReadOnly?: boolean,
  ): Promise<T> {
    return transaction(this.#callers, run, becomeCaller(claims, isReadOnly));
  }

  /** The same for a single statement, sent with its begin and commit in one packet. */
  async queryAsCaller(claims: Claims, statement: Statement): Promise<Rows> {
    const client = await this.#callers.connect();
    try {
      const { stream } = client.connection;
      stream.cork();
      const answers = [
        client.query('begin'),
        client.query(becomeCaller(claims, statement.isReadOnly)),
        statement.first && client.query(prepared(statement.first)),
        client.query(prepared(statement)),
        client.query('commit'),
      ] as const;
      stream.uncork();
      const [, , first, result, commit] = await Promise.allSettled(answers);
      if (first.status === 'rejected') throw first.reason;
      if (result.status === 'rejected') throw result.reason;
      if (commit.status === 'rejected') throw commit.reason;
      return result.value.rows;
    } finally {
      client.release();
    }
  }

  async asOwner<T>(run: (query: Query) => Promise<T>): Promise<T> {
    return transaction(this.#owner, run);
  }

  /**
   * Calls `handle` at each notification, and `onBreak` when a broken connection has been replaced:
   * what was said in between went unheard. The returned function ends it.
   */
  async listen(
    channel: string,
    handle: () => void,
    onBreak = handle,
  ): Promise<() => Promise<void>> {
    let client: pg.Client;
    let isListening = false;
    let retry: NodeJS.Timeout;
    const connect = async () => {
      client = new pg.Client(loginAs(this.url, 'postgres'));
      client.on('error', () => {}); // "end" follows.
      client.on('end', () => {
        if (isListening) retry = setTimeout(reconnect, 200);
      });
      client.on('notification', handle);
      await client.connect();
      await client.query(`listen ${client.escapeIdentifier(channel)}`);
    };
    const reconnect = () => connect().then(onBreak, () => client.end());

    await connect();
    isListening = true;
    return () => {
      isListening = false;
      clearTimeout(retry);
      return client.end();
    };
  }

  async close() {
    await Promise.all([this.#callers.end(), this.#owner.end()]);
  }
}

/** Brings a database up to date: the parts of the hosted service, then our migrations. */
export async function migrate(url: string, folder = MIGRATIONS) {
  await withClient(url, async (client) => {
    // Two starts at once take turns.
    await client.query('select pg_advisory_lock(4711)');
    await client.query(`
      create schema if not exists dev;
      create table if not exists dev.applied (name text primary key, hash text not null)`);
    const { rows } = await client.query('select name, hash from dev.applied');
    const applied = new Map<string, string>(rows.map((row) => [row.name, row.hash]));

    for (const file of sqlFiles(BOOTSTRAP)) {
      if (applied.get(file.name) === file.hash) continue;
      await apply(client, file);
    }
    for (const role of ['postgres', 'authenticator'])
      await client.query(`alter role ${role} password '${passwordOf(url, role)}'`);

    for (const file of sqlFiles(folder)) {
      const hash = applied.get(file.name);
      if (hash === file.hash) continue;
      if (hash)
        throw new Error(
          `The migration ${file.name} has changed after it was applied here. Put the change into a new migration, or begin anew with: npm start -- --fresh`,
        );
      await client.query('set session authorization postgres');
      await apply(client, file);
    }
  });
}

/** A copy of a migrated database that nobody is connected to. */
export async function cloneDatabase(serverUrl: string, template: string, name: string) {
  await withClient(serverUrl, (client) =>
    client.query(
      `create database ${client.escapeIdentifier(name)} template ${client.escapeIdentifier(template)} strategy file_copy`,
    ),
  );
  return databaseAt(serverUrl, name);
}

export async function createDatabase(serverUrl: string, name: string) {
  await withClient(serverUrl, async (client) => {
    const { rowCount } = await client.query('select from pg_database where datname = $1', [name]);
    if (!rowCount) await client.query(`create database ${client.escapeIdentifier(name)}`);
  });
  return databaseAt(serverUrl, name);
}

function databaseAt(serverUrl: string, name: string) {
  const url = new URL(serverUrl);
  url.pathname = `/${name}`;
  return url.href;
}

interface SqlFile {
  name: string;
  text: string;
  hash: string;
}

function sqlFiles(folder: string): SqlFile[] {
  const names = readdirSync(folder).filter((name) => name.endsWith('.sql'));
  return names.sort().map((name) => {
    const text = readFileSync(path.join(folder, name), 'utf8');
    return { name, text, hash: createHash('sha256').update(text).digest('hex') };
  });
}

async function apply(client: pg.Client, { name, text, hash }: SqlFile) {
  try {
    await client.query('begin');
    await client.query(text);
    await client.query('reset session authorization');
    await client.query(
      `insert into dev.applied values ($1, $2) on conflict (name) do update set hash = excluded.hash`,
      [name, hash],
    );
    await client.query('commit');
  } catch (error) {
    throw new Error(`${name}: ${describe(error, text)}`, { cause: error });
  }
}

function describe(error: unknown, text: string) {
  const { message, position } = error as { message: string; position?: string };
  const line = position ? text.slice(0, Number(position)).split('\n').length : null;
  return line ? `line ${line}: ${message}` : message;
}

async function withClient<T>(url: string, work: (client: pg.Client) => Promise<T>) {
  const client = new pg.Client(url);
  client.on('error', () => {}); // The failing statement tells.
  await client.connect();
  try {
    return await work(client);
  } finally {
    await client.end();
  }
}

function pool(url: string, max: number) {
  const connections = new pg.Pool({ connectionString: url, max, pipeline: true });
  connections.on('error', () => {}); // An idle connection was closed; the pool opens another.
  return connections;
}

async function transaction<T>(
  connections: pg.Pool,
  run: (query: Query) => Promise<T>,
  first?: Statement,
): Promise<T> {
  const client = await connections.connect();
  let broken: Error | undefined;
  try {
    // Not awaited: they travel with the first statement of `run`, which fails if they do.
    client.query('begin').catch(() => {});
    if (first) client.query(first).catch(() => {});
    const result = await run(async (text, values) => (await client.query(text, values)).rows);
    const { command } = await client.query('commit');
    if (command !== 'COMMIT') throw new Error('A failed statement was ignored: nothing is stored.');
    return result;
  } catch (error) {
    await client.query('rollback').catch((failure) => {
      broken = failure;
    });
    throw error;
  } finally {
    client.release(broken);
  }
}

const becomeCaller = (claims: Claims, isReadOnly = false) => ({
  name: 'become caller',
  text: `select set_config('role', $1, true), set_config('request.jwt.claims', $2, true),
    set_config('statement_timeout', '${TIME_LIMIT}', true),
    set_config('transaction_read_only', $3, true)`,
  values: [claims.role, JSON.stringify(claims), isReadOnly],
});

const statementNames = new Map<string, string>();

/** A statement with a name is prepared only once per connection; its limit keeps memory small. */
function prepared({ text, values }: Statement) {
  if (!statementNames.has(text) && statementNames.size < 500)
    statementNames.set(text, `statement ${statementNames.size}`);
  return { text, values, name: statementNames.get(text) };
}

function loginAs(url: string, role: string) {
  const login = new URL(url);
  login.username = role;
  login.password = passwordOf(url, role);
  return login.href;
}

/** Both accounts log in with passwords that follow from the superuser's. */
const passwordOf = (url: string, role: string) =>
  createHash('sha256')
    .update(`${role}:${new URL(url).password}`)
    .digest('hex');
