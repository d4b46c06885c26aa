/*
 * Measures `discovery_lookup` against a full index and reports how many friends it misses and how
 * many rows it reads per listed person it returns. The data is committed to the database first and
 * analyzed, so the planner knows the real size of the table. The lookup then runs in one
 * transaction, because both the sign-in and the row counter it uses are local to that transaction.
 * The connection is closed even if a step fails.
 */
import { Database, type Query } from '../../dev-backend/database.ts';
import { askService } from '../../test/askService.ts';
import type { BenchRow } from '../../test/bench.ts';

const LISTED = 1_000_000;
const FRIENDS = 2000;

/** Measures the largest lookup, for an address book in which everybody is listed. */
export async function bench(): Promise<BenchRow[]> {
  const database = new Database(await askService('database'));
  try {
    await database.asOwner(listPeople);
    await database.asOwner((query) => query('analyze'));
    const { answered, missed, read } = await database.asOwner(lookUp);
    return [
      { what: 'friends missed by a lookup among 1,000,000 listed people', count: missed, aim: 0 },
      { what: 'listed people read for each one in its answer', count: read / answered, aim: 1.1 },
    ];
  } finally {
    await database.close();
  }
}

/**
 * The display name doubles as the number n, from which the phone number is made: 1 becomes
 * +919000000001.
 */
async function listPeople(query: Query) {
  // Adds people without accounts and without the index of their names, because a lookup never reads
  // those.
  await query(`
    alter table public.profiles drop constraint profiles_id_fkey;
    alter table public.discovery_index drop constraint discovery_index_user_id_fkey;
    drop index public.profiles_names;
    insert into public.profiles (id, display_name)
    select lpad(to_hex(n), 32, '0')::uuid, n from generate_series(1, ${LISTED}) n;
    insert into public.discovery_index
    select id, 'phone', public.identifier_hash('phone', '+919' || lpad(display_name, 9, '0'))
    from public.profiles`);
}

async function lookUp(query: Query) {
  // Creates a person with a session and puts both ids into the claims, so that the lookup runs as
  // somebody signed in.
  await query(
    `with person as (insert into auth.users (email) values ('a') returning id),
     session as (insert into auth.sessions (user_id) select id from person returning id, user_id)
     select set_config('request.jwt.claims', json_build_object('sub', user_id, 'session_id', id)::text, true)
     from session`,
  );
  // Takes every 499th person, so friend 2 has the number ending in 000000998. The last is 2000 ×
  // 499 = 998,000, still below 1,000,000, so each friend is listed and a miss is a fault of the
  // lookup.
  const friends = await query<{ hash: string }>(
    `select public.identifier_hash('phone', '+919' || lpad((n * 499)::text, 9, '0')) as hash
     from generate_series(1, ${FRIENDS}) n`,
  );
  // These counters grow during the transaction, so only the difference between two readings tells
  // what the lookup read.
  const rowsRead = async () => {
    const [table] = await query<{ read: string }>(
      `select seq_tup_read + idx_tup_fetch as read from pg_stat_xact_user_tables
       where relname = 'discovery_index'`,
    );
    return Number(table?.read);
  };
  // Rows that parallel workers read would not be counted here.
  await query('set local max_parallel_workers_per_gather = 0');
  const before = await rowsRead();
  // Sends only the first four characters of each hash, so the answer can also hold strangers with
  // the same start. They count as answered, and the friends are picked out by their full hash.
  const [answer] = await query<{ rows: { identifier_hash: string }[] }>(
    'select public.discovery_lookup($1) as rows',
    [friends.map(({ hash }) => hash.slice(0, 4))],
  );
  const found = new Set(answer?.rows.map((row) => row.identifier_hash));
  const missed = friends.filter(({ hash }) => !found.has(hash)).length;
  return { answered: found.size, missed, read: (await rowsRead()) - before };
}
