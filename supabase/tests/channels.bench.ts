/*
 * Measures whether publishing a post and opening a channel take about as long with 100,000
 * followers as with 10. One transaction first creates the accounts and both channels. Then the
 * same statements are timed on the small and the large channel, with the rights of an ordinary
 * caller. Posting has to be measured first, because it creates the posts that are then reacted to
 * and read.
 */
import { type Claims, Database, type Query } from '../../dev-backend/database.ts';
import { askService } from '../../test/askService.ts';
import { type BenchRow, compare } from '../../test/bench.ts';

/** Checks that the server's work for a channel doesn't grow with the number of followers. */
export async function bench(): Promise<BenchRow[]> {
  const database = new Database(await askService('database'));
  try {
    const { small, large, owner, follower } = await database.asOwner(prepare);
    // The planner needs fresh statistics after so many inserts. Otherwise it could choose its
    // plans as if the tables were nearly empty.
    await database.asOwner((query) => query('analyze'));
    // Returns a function that does the work only when it is run, so preparing it costs no measured
    // time. Every statement gets the channel as its only parameter.
    const times =
      (claims: Claims, channel: string, ...statements: string[]) =>
      async () => {
        for (let turn = 0; turn < 30; turn++)
          for (const text of statements)
            await database.queryAsCaller(claims, { text, values: [channel] });
      };
    const post = (channel: string) =>
      times(owner, channel, `select public.publish_channel_post(gen_random_uuid(), $1, 'Rain')`);
    const open = (channel: string) =>
      times(
        follower,
        channel,
        'select * from public.get_channel_details($1)',
        `select post.*, array(select emoji from public.channel_post_reactions where post_id = post.id)
         from public.channel_posts post where channel_id = $1 order by created_at desc limit 30`,
      );

    const posting = await compare(
      '30 posts to a channel of 100,000 followers instead of 10',
      1.5,
      post(small),
      post(large),
    );
    await database.asOwner(allReactToTheLatest);
    await database.asOwner((query) => query('analyze'));
    return [
      posting,
      await compare(
        'its first page 30 times, with a reaction of each follower',
        1.5,
        open(small),
        open(large),
      ),
    ];
  } finally {
    await database.close();
  }
}

async function prepare(query: Query) {
  await query(
    `insert into auth.users (email) select n || '@test.invalid' from generate_series(1, 100000) n`,
  );
  // These are the two lowest ids. `startChannel` also adds followers in the order of their ids, so
  // that both accounts are among the first ten.
  const sessions = await query<{ sub: string; session_id: string }>(
    `insert into auth.sessions (user_id) select id from auth.users order by id limit 2
     returning user_id as sub, id as session_id`,
  );
  const [owner, follower] = sessions.map(
    (session): Claims => ({ role: 'authenticated', ...session }),
  );
  if (!owner || !follower) throw new Error('The accounts were not made.');

  // Without this, the limit on posts in a short time would stop the benchmark.
  await query(`update public.limits set amount = 1000000 where true`);
  // `create_channel` takes the caller from these claims. The `true` limits them to this
  // transaction.
  await query(`select set_config('request.jwt.claims', $1, true)`, [JSON.stringify(owner)]);
  // Counting the followers one by one within one transaction would take minutes.
  await query('alter table public.channel_followers disable trigger count_follower');
  // The creator may already follow the new channel, so the insert skips conflicts. The requested
  // number then includes the owner.
  const startChannel = async (followers: number) => {
    const [channel] = await query<{ id: string }>(
      `select public.create_channel('Weather', $1, null, 'private') as id`,
      [`of_${followers}`],
    );
    await query(
      `insert into public.channel_followers select $1, id from public.profiles order by id limit $2
       on conflict do nothing`,
      [channel?.id, followers],
    );
    return channel?.id ?? '';
  };
  return { small: await startChannel(10), large: await startChannel(100_000), owner, follower };
}

/**
 * Picks the newest post of each channel and joins it to the followers, which gives 10 reactions in
 * one channel and 100,000 in the other. The trigger is off because it would run for each of these
 * rows.
 */
async function allReactToTheLatest(query: Query) {
  await query('alter table public.channel_post_reactions disable trigger count_reaction');
  await query(
    `insert into public.channel_post_reactions
     select post.id, user_id, '👍' from public.channel_followers
     join (
       select distinct on (channel_id) id, channel_id from public.channel_posts
       order by channel_id, created_at desc
     ) post using (channel_id)`,
  );
}
