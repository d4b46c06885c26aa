/*
 * Measures whether reading messages stays cheap as history grows. `bench` fills one database
 * through `prepare` and times the same page query on a short and a long chat, first as an old
 * member and then as a newcomer. Its last row is a ratio of block counts, for which
 * `buffersForLastMessage` fills two further databases of different sizes. Setup runs as the owner
 * and the measured queries run with a person's claims. Statistics are collected between filling
 * and measuring, and each database is closed even if a step throws.
 */
import { type Claims, Database, type Query } from '../../dev-backend/database.ts';
import { askService } from '../../test/askService.ts';
import { type BenchRow, compare } from '../../test/bench.ts';

/** The latest page of a chat with a long past, as the server finds it; the floor has a short past. */
export async function bench(): Promise<BenchRow[]> {
  const database = new Database(await askService('database'));
  try {
    const { short, long, member, newcomer } = await database.asOwner(prepare);
    // Gives the planner statistics about the rows just inserted. Without them it could choose a
    // plan that does not suit the real sizes, and the ratios would say little.
    await database.asOwner((query) => query('analyze'));
    const readPage = async (claims: Claims, conversation: string) => {
      for (let turn = 0; turn < 50; turn++) {
        const rows = await database.queryAsCaller(claims, {
          text: `select * from public.messages where conversation_id = $1
            order by created_at desc limit 50`,
          values: [conversation],
        });
        // Both chats must offer 50 readable rows to each reader, or the floor and the long case
        // would do different amounts of work.
        if (rows.length < 50) throw new Error('The page is not full.');
      }
    };
    const floor = () => readPage(member, short);
    return [
      await compare('50 pages of a chat with 100,000 messages instead of 100', 1.5, floor, () =>
        readPage(member, long),
      ),
      await compare('the same as somebody who has just joined', 1.5, floor, () =>
        readPage(newcomer, long),
      ),
      {
        what: "buffers for this device's last message, 150,000 messages to 100",
        count: (await buffersForLastMessage(150_000)) / (await buffersForLastMessage(100)),
        aim: 1.5,
      },
    ];
  } finally {
    await database.close();
  }
}

/** In a database of its own, with so many messages of the person. */
async function buffersForLastMessage(messages: number): Promise<number> {
  const database = new Database(await askService('database'));
  try {
    // `prepare` puts 100 messages in the short chat anyway, so only the rest goes into the long
    // one: 149,900 for 150,000, and none for 100. The 50 that it adds at the end come on top in
    // both cases.
    const { member } = await database.asOwner((query) => prepare(query, messages - 100));
    await database.asOwner((query) => query('analyze'));
    return await database.asCaller(member, async (query) => {
      const question = `select * from public.get_last_sent_message('${member.sub}')`;
      // The first time also reads the catalogue.
      if ((await query(question)).length !== 1) throw new Error('No message was found.');
      const [answer] = await query<{ 'QUERY PLAN': { Plan: Record<string, number> }[] }>(
        `explain (analyze, buffers, format json) ${question}`,
      );
      // The counts of the top node include those of the nodes below it. Hits and reads are added
      // so that the result does not depend on what was already cached. A missing count gives NaN,
      // not a low number.
      const plan = answer?.['QUERY PLAN'][0]?.Plan ?? {};
      return Number(plan['Shared Hit Blocks']) + Number(plan['Shared Read Blocks']);
    });
  } finally {
    await database.close();
  }
}

async function prepare(query: Query, past = 100_000) {
  const people = await query<{ id: string; session: string }>(
    `with people as (insert into auth.users (email) values ('a'), ('b') returning id)
     insert into auth.sessions (user_id) select id from people returning user_id as id, id as session`,
  );
  const [member, newcomer] = people.map(({ id, session }): Claims => {
    return { role: 'authenticated', sub: id, session_id: session };
  });
  if (!member || !newcomer) throw new Error('The accounts were not made.');

  // The functions called below take the caller from these claims. The last argument limits the
  // setting to the current transaction, so the calls must follow in the same one.
  await query(`select set_config('request.jwt.claims', $1, true)`, [JSON.stringify(member)]);
  // `clock_timestamp()` moves on within a statement, whereas `now()` would give all rows of one
  // insert the same time and leave the order of a page open.
  const write = (group: string, messages: number) =>
    query(
      `insert into public.messages (id, conversation_id, sender_device_id, sender_user_id,
         ciphertext, message_type, created_at)
       select gen_random_uuid(), $1, $2, $2, repeat('x', 1000), 'text', clock_timestamp()
       from generate_series(1, $3)`,
      [group, member.sub, messages],
    );
  const startGroup = async (messages: number) => {
    const [group] = await query<{ id: string }>(
      `select public.create_group_conversation('Hikers', '{}') as id`,
    );
    await write(group?.id ?? '', messages);
    return group?.id ?? '';
  };
  await query('alter table public.messages disable trigger user');
  const [short, long] = [await startGroup(100), await startGroup(past)];
  // With a page of their own time to read.
  await query('select public.add_members($1, $2)', [long, [newcomer.sub]]);
  // Written after the newcomer is added, so these are later than the joining. They are exactly the
  // 50 rows that `readPage` demands.
  await write(long, 50);
  return { short, long, member, newcomer };
}
