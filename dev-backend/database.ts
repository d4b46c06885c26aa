import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import pg from 'pg';

export type Role = 'anon' | 'authenticated' | 'service_role';

/** The caller, as described by a checked access token. */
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
  /** True if neither the statement nor the functions that it calls can write or lock. */
  isReadOnly?: boolean;
  /** Runs before this statement in the same transaction, and can refuse it. */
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
 * All access to the data. Requests run as their caller (`asCaller`, `queryAsCaller`), so rights and
 * row rules decide what they may do. `asOwner` is for accounts, jobs and deliveries.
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

  /** Runs one transaction with the caller's rights. */
  async asCaller<T>(
    claims: Claims,
    run: (query: Query) => Promise<T>,
    isReadOnly?: boolean,
  ): Promise<T> {
    return transaction(this.#callers, run, becomeCaller(claims, isReadOnly));
  }

  /** Does the same for a single statement, sent in one packet with its begin and commit. */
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
   * Calls `handle` at each notification. Also calls `onBreak` after replacing a lost connection,
   * because the notifications in between are lost. The returned function stops listening.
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
      client.on('error', () => {}); // The event "end" follows.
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
    // If two servers start at once, one waits for the other.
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
          `The migration ${file.name} was changed after it had been applied here. Put the change into a new migration, or start over with: npm start -- --fresh`,
        );
      await client.query('set session authorization postgres');
      await apply(client, file);
    }
  });
}

/** Copies a migrated database that nobody is connected to, and returns the copy's address. */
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
  client.on('error', () => {}); // The statement that fails reports the error.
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
    // Not awaited, so that they are sent together with the first statement of `run`. That statement
    // fails if one of them does.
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

/** Named statements are prepared only once per connection. Limiting the names saves memory. */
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

/** Both roles log in with passwords that are derived from the superuser's. */
const passwordOf = (url: string, role: string) =>
  createHash('sha256')
    .update(`${role}:${new URL(url).password}`)
    .digest('hex');
