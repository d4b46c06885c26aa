/*
 * Measures how the cost of reading, sending, searching and loading a snapshot grows with the size
 * of a space. One database is filled with a small and a large space, and its planner statistics
 * are refreshed before anything is measured. Timed work runs as a member through queryAsCaller,
 * while counting and clearing rows run as the owner. All measurements share that database, so they
 * run one after another, and messages sent by one are still there for the next.
 */
import { randomUUID } from 'node:crypto';
import { type Claims, Database, type Query } from '../../dev-backend/database.ts';
import { askService } from '../../test/askService.ts';
import { type BenchRow, compare } from '../../test/bench.ts';

/**
 * Compares a space with 5,000 members and a million messages to one with 10 members and 100
 * messages, both stored as on the server.
 */
export async function bench(): Promise<BenchRow[]> {
  const database = new Database(await askService('database'));
  try {
    const { member, small, large } = await database.asOwner(prepare);
    await database.asOwner((query) => query('analyze'));
    // The cast to text makes the server produce the complete answer. The call itself is pasted
    // into the statement, and only the values are sent as parameters.
    const ask = (text: string, ...values: unknown[]) =>
      database.queryAsCaller(member, { text: `select ${text}::text`, values });
    // Returns a function instead of starting the work, so that compare can decide when it runs.
    // The turns wait for each other.
    const times = (count: number, work: () => Promise<unknown>) => async () => {
      for (let turn = 0; turn < count; turn++) await work();
    };
    const page = ({ channel }: Made) =>
      times(20, () => ask('public.space_get_messages($1, null, 50)', channel));
    const send = ({ channel }: Made) =>
      ask(`public.space_send_message($1, $2, 'hello')`, channel, randomUUID());
    const broadcasts = async (made: Made) => {
      // Rows left by earlier sends would otherwise be counted too.
      await database.asOwner((query) => query('delete from realtime.messages'));
      await send(made);
      return (await database.asOwner((query) => query('select from realtime.messages'))).length;
    };

    return [
      await compare(
        '20 pages of a space channel with 1,000,000 messages instead of 100',
        1.5,
        page(small),
        page(large),
      ),
      await compare(
        'send 20 messages in a space of 5,000 members instead of 10',
        1.5,
        times(20, () => send(small)),
        times(20, () => send(large)),
      ),
      {
        what: 'broadcasts for one of them',
        count: await broadcasts(large),
        aim: await broadcasts(small),
      },
      {
        what: 'messages read by a search for a rare word among 1,000,000',
        count: await database.asOwner((query) => search(query, member, large)),
        aim: 101_000,
      },
      await compare(
        'the snapshot of a space of 5,000 members, in one request',
        2,
        () => ask('public.bare_rows($1)', large.id),
        () => ask('public.space_get_snapshot($1)', large.id),
      ),
    ];
  } finally {
    await database.close();
  }
}

/** Searches for a rare word, and returns how many messages the server has read for that. */
async function search(query: Query, member: Claims, { id }: Made): Promise<number> {
  // Compared before and after, because the counts may include earlier queries of this connection.
  const rowsRead = async () => {
    const [table] = await query<{ read: string }>(
      `select seq_tup_read + idx_tup_fetch as read from pg_stat_xact_user_tables
       where relname = 'space_messages'`,
    );
    // The sum arrives as a string and must become a number before the subtraction. Without a row
    // for the table, this gives NaN.
    return Number(table?.read);
  };
  // The search runs on the owner's connection here, so the caller's claims are set by hand. They
  // last until the transaction ends, as do the counts, so all of these queries must use the same
  // transaction.
  await query(`select set_config('request.jwt.claims', $1, true)`, [member]);
  const before = await rowsRead();
  await query(`select public.space_search_messages($1, 'rare', null)`, [id]);
  return (await rowsRead()) - before;
}

interface Made {
  id: string;
  channel: string;
}

/** Returns the rows of a snapshot directly from the tables, without any permission checks. */
const BARE_ROWS = `
  create function public.bare_rows(p uuid) returns json language plpgsql stable security definer as $$
  begin
    return json_build_array(
      (select json_agg(s) from public.spaces s where id = p),
      (select json_agg(r) from public.space_roles r where space_id = p),
      (select json_agg(c) from public.space_channels c where space_id = p),
      (select json_agg(m) from public.space_members m where space_id = p),
      (select json_agg(u) from (
        select id, username, display_name, avatar_reference from public.profiles
        join public.space_members on user_id = id where space_id = p
      ) u)
    );
  end $$;
  grant execute on function public.bare_rows to authenticated`;

async function prepare(query: Query) {
  await query(BARE_ROWS);
  await query('update public.limits set amount = 1e12');
  const people = await query<{ id: string }>(
    `insert into auth.users (email, raw_user_meta_data)
     select n, json_build_object('username', 'member_' || n, 'display_name', 'Member ' || n)
     from generate_series(1, 5000) n returning id`,
  );
  const ids = people.map(({ id }) => id);
  const [session] = await query<{ id: string }>(
    'insert into auth.sessions (user_id) values ($1) returning id',
    [ids[1]],
  );
  // The rows that follow are inserted without this table's own triggers, while foreign keys are
  // still checked. That is why make writes member_count itself.
  await query('alter table public.space_members disable trigger user');

  // Both spaces get 10 roles and 30 channels, so they differ only in members and messages. Taking
  // people from the start of the list gives both the same owner, ids[0], and puts ids[1] in both.
  const make = async (members: number, messages: number): Promise<Made> => {
    const [id, channel] = [randomUUID(), randomUUID()];
    await query(
      `with space as (
         insert into public.spaces (id, owner_id, name, accent, mode, member_count)
         values ($1, ($3::uuid[])[1], 'Club', '#123456', 'community', cardinality($3))
       ), roles as (
         insert into public.space_roles (id, space_id, name, position, permissions)
         select case n when 0 then $1 else gen_random_uuid() end, $1, n, n,
           public.space_bits('VIEW_CHANNEL', 'SEND_MESSAGES', 'READ_MESSAGE_HISTORY')
         from generate_series(0, 9) n
       ), channels as (
         insert into public.space_channels (id, space_id, type, name)
         select case n when 1 then $2 else gen_random_uuid() end, $1, 'text', n from generate_series(1, 30) n
       )
       insert into public.space_members (space_id, user_id) select $1, unnest($3)`,
      [id, channel, ids.slice(0, members)],
    );
    // Counts down, so the oldest message is written first: 3 messages would be 3, 2 and 1 seconds
    // old. None of them contains the word that the search looks for.
    await query(
      `insert into public.space_messages (channel_id, space_id, author_id, kind, content, created_at)
       select $1, $2, $3, 'default', repeat('x', 100), now() - n * interval '1 second'
       from generate_series($4::int, 1, -1) n`,
      [channel, id, ids[0], messages],
    );
    return { id, channel };
  };
  // The second person is a member of both spaces but owns neither, so the measured calls can't
  // benefit from an owner's rights.
  const member: Claims = { role: 'authenticated', sub: ids[1], session_id: session?.id };
  return { member, small: await make(10, 100), large: await make(5000, 1_000_000) };
}
