/*
 * Checks who can do what in channels, and how invites, reactions, images and ownership behave,
 * against a real backend. Small helpers call the database procedures as a given person, while
 * `sql` runs as the database owner to inspect or change what no member could. Tests that depend on
 * time move stored timestamps back and run the background jobs by hand. What a job or a broadcast
 * brings about is polled for, since it may arrive later.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { rightsOn, runJob, type Sender, senders } from './sender.fixture.ts';

const backend = await ownBackend();
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

const BUCKET = 'halu-channel-media';

/**
 * Handles are unique and all tests share one backend, so each channel gets a random one.
 */
const create = (who: Sender, p_visibility: string, p_name = 'Weather'): Promise<string> =>
  who.call('create_channel', {
    p_name,
    p_handle: randomUUID().slice(0, 8),
    p_description: null,
    p_visibility,
  });
const on = (who: Sender, procedure: string, channel: string, parameters: object = {}) =>
  who.call(procedure, { p_channel_id: channel, ...parameters });
/**
 * Null leaves a property as it is, so callers name only what they change.
 */
const update = (who: Sender, channel: string, changes: object) =>
  on(who, 'update_channel', channel, {
    p_name: null,
    p_description: null,
    p_avatar_data: null,
    p_clear_avatar: false,
    p_visibility: null,
    ...changes,
  });
/**
 * Gives undefined when the person may not see the channel, because no row comes back.
 */
const details = async (who: Sender, channel: string) =>
  (await on(who, 'get_channel_details', channel))[0];
const followByInvite = (who: Sender, p_token: string) =>
  who.call('follow_channel_via_invite', { p_token });

interface Post {
  body: string;
  media_path: string;
  media_mime: string;
}
const react = (who: Sender, p_post_id: string, p_emoji: string | null) =>
  who.call('react_to_channel_post', { p_post_id, p_emoji });

/**
 * Without an image, both media parameters are undefined. The id is chosen here and not by the
 * server, so it is known before the post exists.
 */
async function post(who: Sender, channel: string, { body = 'Rain', ...image }: Partial<Post> = {}) {
  const p_id = randomUUID();
  await on(who, 'publish_channel_post', channel, {
    p_id,
    p_body: body,
    p_media_path: image.media_path,
    p_media_mime: image.media_mime,
  });
  return p_id;
}
const remove = (who: Sender, p_post_id: string) => who.call('delete_channel_post', { p_post_id });
const posts = async ({ client }: Sender, channel: string) =>
  (await client.from('channel_posts').select().eq('channel_id', channel).throwOnError()).data;

/**
 * The bytes are nine zeros and no real image: only the path and the declared type matter here. A
 * refusal is returned as `error` and not thrown.
 */
const upload = ({ client }: Sender, path: string, contentType = 'image/png') =>
  client.storage.from(BUCKET).upload(path, new Uint8Array(9), { contentType });
/**
 * The order matters, because storage refuses a file whose path has not been announced.
 */
async function addImage(who: Sender, channel: string) {
  const path = `${channel}/${randomUUID()}.png`;
  await on(who, 'announce_channel_image', channel, { p_path: path });
  expect((await upload(who, path)).error).toBeNull();
  return { media_path: path, media_mime: 'image/png' };
}
/**
 * Signing a link needs the right to read the file, so a failure means that this person cannot see
 * it.
 */
const seesImage = async ({ client }: Sender, { media_path }: { media_path: string }) =>
  !(await client.storage.from(BUCKET).createSignedUrl(media_path, 60)).error;

async function privateChannel() {
  const [owner, admin, follower, stranger] = await senders(
    backend,
    'owner',
    'admin',
    'follower',
    'stranger',
  );
  const channel = await create(owner, 'private');
  // An admin has to follow the channel or know the owner. This chat provides the second, so the
  // admin does not follow, which the follower counts in later tests rely on.
  await admin.startsChat(owner);
  await on(owner, 'add_channel_admin', channel, { p_user_id: admin.id });
  await followByInvite(follower, await on(owner, 'get_channel_invite_token', channel));
  return { channel, owner, admin, follower, stranger };
}

test('in a private channel, people can see and do only what their role allows', async () => {
  const { channel, ...people } = await privateChannel();
  const { owner } = people;
  const image = await addImage(owner, channel);
  const first = await post(owner, channel, image);
  // Somebody who knows the owner, so that the case "add admin" can only fail for lack of rights.
  const [extra] = await senders(backend, 'extra');
  await extra.startsChat(owner);
  const readers = ['follower', 'admin', 'owner'];
  const admins = ['admin', 'owner'];
  // Row security hides rows without an error, so an empty result counts as not being able to.
  const rows = async (request: PromiseLike<{ data: unknown[] | null }>) =>
    !!(await request).data?.length;

  // Each case names an action, the roles that can do it and an attempt. The attempts share one
  // channel and run in order: "remove admin" undoes "add admin", and "delete" has to come last
  // because nothing works after it.
  const cases: [string, string[], (who: Sender) => Promise<unknown>][] = [
    ['details', readers, async (who) => !!(await details(who, channel))],
    ['posts', readers, async (who) => (await posts(who, channel)).length > 0],
    ['image', readers, (who) => seesImage(who, image)],
    [
      'hear',
      readers,
      async (who) => (await rightsOn(backend, who, `channel:${channel}`)).receives.length > 0,
    ],
    [
      'speak',
      [],
      async (who) => (await rightsOn(backend, who, `channel:${channel}`)).sends.length > 0,
    ],
    ['react', readers, (who) => react(who, first, '👍')],
    [
      'others’ reactions',
      [],
      (who) => rows(who.client.from('channel_post_reactions').select().neq('user_id', who.id)),
    ],
    ['followers', [], (who) => rows(who.client.from('channel_followers').select())],
    ['the row with the token', [], (who) => rows(who.client.from('channels').select())],
    [
      'search',
      [],
      async (who) => (await who.call('search_channels', { p_query: '', p_limit: 30 })).length > 0,
    ],
    ['post', admins, (who) => post(who, channel)],
    [
      'hold the channel up with a tree of rows',
      [],
      async (who) =>
        who.client
          .from('channel_posts')
          .insert({ channel_id: channel, body: 'x' })
          .select('id, channel_post_reactions(post_id, channel_posts(id))')
          .throwOnError(),
    ],
    ['delete post', admins, async (who) => remove(who, await post(owner, channel))],
    ['add image', admins, (who) => addImage(who, channel)],
    ['remove image', [], (who) => rows(who.client.storage.from(BUCKET).remove([image.media_path]))],
    [
      'admins',
      admins,
      (who) => rows(who.client.from('channel_admins').select().eq('channel_id', channel)),
    ],
    ['edit', admins, (who) => update(who, channel, { p_name: 'Storms' })],
    [
      'a picture that is an address',
      [],
      (who) => update(who, channel, { p_avatar_data: 'https://spy.test/a.jpg' }),
    ],
    ['token', admins, async (who) => !!(await on(who, 'get_channel_invite_token', channel))],
    ['rotate', admins, (who) => on(who, 'rotate_channel_invite', channel)],
    ['follow without invite', readers, (who) => on(who, 'follow_channel', channel)],
    [
      'add admin',
      ['owner'],
      (who) => on(who, 'add_channel_admin', channel, { p_user_id: extra.id }),
    ],
    [
      'remove admin',
      ['owner'],
      (who) => on(who, 'remove_channel_admin', channel, { p_user_id: extra.id }),
    ],
    [
      'remove owner',
      [],
      (who) => on(who, 'remove_channel_admin', channel, { p_user_id: owner.id }),
    ],
    ['delete', ['owner'], (who) => on(who, 'delete_channel', channel)],
  ];
  for (const [what, allowed, attempt] of cases) {
    const could = [];
    // An attempt failed if it threw or gave exactly false. Anything else counts as a success, even
    // null, because many procedures return nothing. The roles go from the weakest to the
    // strongest, so the owner's deletion comes after everybody else's try, and the expected lists
    // need the same order.
    for (const name of ['stranger', 'follower', 'admin', 'owner'] as const)
      if ((await attempt(people[name]).catch(() => false)) !== false) could.push(name);
    expect(could, what).toEqual(allowed);
  }
});

test('unfollowing a private channel ends access, except for admins, and a replaced invite does not restore it', async () => {
  const { channel, owner, admin, follower } = await privateChannel();
  const token = await on(owner, 'get_channel_invite_token', channel);
  // The follower starts to listen while they still may. An open subscription can outlive the right
  // to it, so this shows what it still delivers after they unfollow.
  const heard = await follower.hears(`channel:${channel}`);
  // The two are the owner and the follower. The admin has a role but does not follow.
  expect(await details(owner, channel)).toMatchObject({ is_following: true, follower_count: 2 });

  for (const who of [owner, follower]) await on(who, 'unfollow_channel', channel);
  const id = await post(admin, channel, { body: 'Secret' });
  expect(await posts(follower, channel)).toEqual([]);
  // Unfollowing lowers the count to 0 but leaves the owner their role, and the channel stays in
  // their list.
  expect(await owner.call('my_channels')).toMatchObject([{ my_role: 'owner', follower_count: 0 }]);
  // The event still arrives but carries only the id. The text has to be read from the table, where
  // the former follower gets no rows.
  await expect.poll(() => heard.at(-1)).toEqual(['post.new', { id }]);

  const newToken = await on(admin, 'rotate_channel_invite', channel);
  // An outdated token gives null and no error, both in the preview and when following.
  expect(await follower.call('preview_channel_invite', { p_token: token })).toBeNull();
  expect(await followByInvite(follower, token)).toBeNull();
  expect(await followByInvite(follower, newToken)).toEqual({
    status: 'following',
    channel_id: channel,
  });
});

test('everybody can find a public channel and has one reaction per post, which is deleted with their account', async () => {
  const [owner, ...readers] = await senders(backend, 'owner', 'asha', 'bela', 'chitra');
  const [asha, bela] = readers;
  const channel = await create(owner, 'public', '100% Monsoon');
  // A decoy: if the percent sign in the search for "100%" worked as a wildcard, this channel would
  // be found too, and the result would have two entries.
  await create(owner, 'public', '100 days');
  // Asha does not follow the channel, but the details of a public one are open to her.
  const { handle } = await details(asha, channel);
  for (const p_query of ['monSOON', '100%', `@${handle}`])
    expect(await asha.call('search_channels', { p_query, p_limit: 30 })).toMatchObject([
      { id: channel },
    ]);
  await expect(
    asha.call('create_channel', {
      p_name: 'x',
      p_handle: handle,
      p_description: null,
      p_visibility: 'public',
    }),
  ).rejects.toThrow('This handle is taken.');

  const id = await post(owner, channel);
  // Asha reacts twice at the same time, yet three people must give a count of 3 and not 4.
  await Promise.all([...readers, asha].map((who) => react(who, id, '👍')));
  // A new emoji replaces the old one: 👍 falls from 3 to 2 and ❤️ rises to 1.
  await react(asha, id, '❤️');
  // Reactions are shown to everybody, so free text must not get through as one.
  await expect(react(asha, id, 'buy now')).rejects.toThrow();
  const counts = async () => (await posts(asha, channel))[0].reaction_counts;
  expect(await counts()).toEqual({ '👍': 2, '❤️': 1 });
  await react(asha, id, null);
  // Asha has taken back her ❤️, and deleting Bela's account removes one 👍, so only Chitra's is
  // left.
  await sql('delete from auth.users where id = $1', [bela.id]);
  expect(await counts()).toEqual({ '👍': 1 });
});

test('reactions to a post are announced once a second, in large channels less often', async () => {
  const people = await senders(backend, 'owner', 'asha', 'bela', 'chitra');
  const [owner] = people;
  const channel = await create(owner, 'public');
  const id = await post(owner, channel);
  const heard = await owner.hears(`channel:${channel}`);
  // Overwrites the stored count, which decides how often reactions are announced, so no real
  // followers are needed.
  const setFollowers = (count: number) =>
    sql('update public.channels set follower_count = $2 where id = $1', [channel, count]);
  // On a busy machine, the reactions can take longer than the second of a small channel.
  await setFollowers(100_000);
  for (const who of people) await react(who, id, '👍');
  // The first reaction is announced at once with a count of 1. The three that follow are counted
  // but not announced yet.
  const announced = (count: number) => ['post.reactions', { id, reaction_counts: { '👍': count } }];
  await expect.poll(() => heard).toEqual([announced(1)]);

  // Pretends that the last announcement was so many seconds ago and runs the job, so the test
  // never waits for an interval to pass.
  const announceAfter = async (seconds: number, followers: number) => {
    await setFollowers(followers);
    await sql(
      `update public.channel_posts set counts_announced_at = now() - $2 * interval '1 second'
       where id = $1`,
      [id, seconds],
    );
    await runJob(backend, 'reaction counts');
  };
  // Nine seconds are too few for 100,000 followers, so nothing is sent. One second is enough for 4
  // followers, and the next call announces all four reactions.
  await announceAfter(9, 100_000);
  await announceAfter(1, 4);
  await react(owner, id, null);
  // The owner's reaction is gone, so the count is 3. It is still held back after nine seconds and
  // goes out after ten.
  await announceAfter(9, 100_000);
  await announceAfter(10, 100_000);
  await expect.poll(() => heard).toEqual([announced(1), announced(4), announced(3)]);
});

test('channel images must be announced and in their channel’s folder, and are deleted after their post or channel', async () => {
  const [owner] = await senders(backend, 'owner');
  const [channel, other] = [await create(owner, 'public'), await create(owner, 'public')];
  expect((await upload(owner, `${channel}/unannounced.png`)).error).not.toBeNull();
  await expect(
    on(owner, 'announce_channel_image', channel, { p_path: `${other}/a.png` }),
  ).rejects.toThrow();
  await on(owner, 'announce_channel_image', channel, { p_path: `${channel}/page.png` });
  // The path was announced and ends in `.png`, so it is the declared type alone that gets this
  // upload refused.
  expect((await upload(owner, `${channel}/page.png`, 'text/html')).error).not.toBeNull();

  // The uploads run one after the other, so sorting by `created_at` gives the files in this order
  // below.
  const [deleted, kept, neverPosted] = [
    await addImage(owner, channel),
    await addImage(owner, channel),
    await addImage(owner, channel),
  ];
  // An image belongs to the channel whose folder it is in and cannot be posted in another, even by
  // the owner of both.
  await expect(post(owner, other, kept)).rejects.toThrow();
  await post(owner, channel, kept);
  await remove(owner, await post(owner, channel, deleted));
  // The image is out of reach as soon as its post is deleted, before any job has removed the file.
  expect(await seesImage(owner, deleted)).toBe(false);

  // Runs both clean-up jobs before each look, so that polling repeats the work too if a job did
  // not finish it the first time.
  const filesLeft = async () => {
    await runJob(backend, 'ended channels');
    await runJob(backend, 'channel images without a post');
    const files = await sql<{ name: string }>(
      'select name from storage.objects where name ^@ $1 order by created_at',
      [channel],
    );
    return files.map(({ name }) => name);
  };
  // The image that was never posted is still there, because its time to be removed has not come.
  // Its post may yet follow.
  await expect.poll(filesLeft).toEqual([kept.media_path, neverPosted.media_path]);
  // Brings every removal forward by an hour. The kept image has to survive this, because a post
  // uses it.
  await sql(`update public.channel_images set remove_at = remove_at - interval '1 hour'`);
  await expect.poll(filesLeft).toEqual([kept.media_path]);
  await on(owner, 'delete_channel', channel);
  // Access ends together with the channel, while the file itself goes later through the jobs.
  expect([await posts(owner, channel), await seesImage(owner, kept)]).toEqual([[], false]);
  await expect.poll(filesLeft).toEqual([]);
});

test('when the owner’s account is deleted, an admin who is not a bot becomes the owner. Without one, the channel ends', async () => {
  const { channel, owner, admin, follower } = await privateChannel();
  const [bot] = await senders(backend, 'bot');
  await sql(`insert into public.bots (user_id, owner_id, name) values ($1, $2, 'Bot')`, [
    bot.id,
    follower.id,
  ]);
  // The bot has been an admin for a day longer than the person, so choosing the successor by
  // seniority alone would pick the bot.
  await sql(
    `insert into public.channel_admins (channel_id, user_id, role, added_at)
     values ($1, $2, 'admin', now() - interval '1 day')`,
    [channel, bot.id],
  );
  await sql('delete from auth.users where id = $1', [owner.id]);
  // The one follower left is `follower`: the owner's own follow went with the account, and the new
  // owner never followed.
  expect(await details(admin, channel)).toMatchObject({ my_role: 'owner', follower_count: 1 });
  // Now the bot is the only admin, so nobody can take over. The channel also disappears for its
  // remaining follower.
  await sql('delete from auth.users where id = $1', [admin.id]);
  expect(await follower.call('my_channels')).toEqual([]);
});

test('strangers cannot make somebody an admin who neither follows the channel nor knows them', async () => {
  const people = await senders(backend, 'stranger', 'bela', 'follower', 'friend');
  const [stranger, bela, follower, friend] = people;
  const channel = await create(stranger, 'public');
  // Writing to somebody does not make them know the sender, as Bela has never replied. Otherwise a
  // single message would be enough to make anybody an admin.
  await stranger.writes(await stranger.startsChat(bela));
  await on(follower, 'follow_channel', channel);
  // Here the other person made the contact, so the friend can be added without following the
  // channel.
  await friend.startsChat(stranger);
  const makes = ({ id }: Sender) => on(stranger, 'add_channel_admin', channel, { p_user_id: id });
  await expect(makes(bela)).rejects.toThrow('has to follow the channel first');
  expect(await bela.call('my_channels')).toEqual([]);
  for (const who of [follower, friend]) {
    await makes(who);
    expect(await who.call('my_channels')).toMatchObject([{ my_role: 'admin' }]);
  }
});

test('an admin who posts more than 120 times in ten minutes is refused', async () => {
  const [owner] = await senders(backend, 'owner');
  const channel = await create(owner, 'private');
  // The posts go one after the other, and the loop stops at the first refusal, whose error is the
  // one that is checked.
  const flood = async () => {
    for (let n = 0; n < 130; n++) await post(owner, channel);
  };
  await expect(flood()).rejects.toThrow('too fast');
});
