/*
 * Runs the story rules of the backend against a real database, file storage and live events,
 * acting as several signed-in people. A test usually sets up people who have chatted, uploads a
 * file, posts a story that names it, and then compares what different people can read. The order
 * matters: an upload has to be announced and filled before a post can refer to it. All tests share
 * one backend, while people and stories are made inside the test that uses them.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { crowd, runJob, type Sender, senders } from './sender.fixture.ts';

const backend = await ownBackend();
/**
 * Runs as the database owner, for states that the tests set up directly, such as an expiry time or
 * a used-up allowance, and for looking at leftover rows.
 */
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

const bucket = (who: Sender) => who.client.storage.from('halu-stories');

/**
 * Announces the file first, because the server picks the path and the signed URL is requested for
 * exactly that path. Nothing is posted yet: the returned pair goes to `posts`, or stays unposted
 * to stand for an abandoned upload.
 */
async function uploads(who: Sender, id = randomUUID()) {
  const path: string = await who.call('begin_story_upload', { p_story_id: id });
  const { data } = await bucket(who).createSignedUploadUrl(path);
  expect((await fetch(data?.signedUrl ?? '', { method: 'PUT', body: 'sealed' })).ok).toBe(true);
  return { id, path };
}

/**
 * A file brings its own story id, since its path was announced for that id; without one, a text
 * story gets a new id. `recipients` is the server's count and can be lower than `to.length`. The
 * id is returned a second time as `p_story_id` so that tests can pass it straight on as a call
 * parameter.
 */
async function posts(who: Sender, to: { id: string }[], file?: { id: string; path: string }) {
  const id = file?.id ?? randomUUID();
  const recipients: number = await who.call('post_story', {
    p_story_id: id,
    p_device_id: who.deviceId,
    p_story_type: file ? 'media' : 'text',
    p_ciphertext: 'sealed',
    p_media_path: file?.path ?? null,
    p_recipients: to.map(({ id: user_id }) => ({ user_id, key_slots: { device: user_id } })),
  });
  return { id, recipients, p_story_id: id };
}

/** Counts what a person can read when they query the API without the app. */
async function findings(who: Sender, path: string) {
  // Throwing matters here: a query that fails must break the test instead of passing for zero
  // rows.
  const count = async (table: string) =>
    (await who.client.from(table).select().throwOnError()).data.length;
  // `file` only tells whether a download URL was granted. `listed` counts the files in the folder,
  // found by cutting the last part off the path: `a/b/c.bin` becomes `a/b`.
  return {
    stories: await count('stories'),
    slots: await count('story_recipients'),
    views: await count('story_views'),
    counted: Object.keys(await who.call('count_story_views')).length,
    file: (await bucket(who).createSignedUrl(path, 60)).data !== null,
    listed: (await bucket(who).list(path.replace(/\/[^/]+$/, ''))).data?.length,
  };
}
/**
 * A listing that fails yields undefined, which does not equal 0, so outsiders must get an empty
 * folder and not an error.
 */
const NOTHING = { stories: 0, slots: 0, views: 0, counted: 0, file: false, listed: 0 };

async function friends() {
  const [asha, bela, chandra, dev] = await senders(backend, 'asha', 'bela', 'chandra', 'dev');
  for (const other of [bela, chandra, dev]) {
    // Both sides start the chat because a one-sided one does not admit anybody to an audience, as
    // the test about skipped people shows.
    await asha.startsChat(other);
    await other.startsChat(asha);
  }
  return { asha, bela, chandra, dev };
}

test('people outside the audience can read nothing of a story, and recipients read only their own key slots', async () => {
  const { asha, bela, chandra, dev } = await friends();
  // Listening starts before the post, or `story.new` could be missed.
  const heard = await asha.hears(`user:${asha.id}`);
  const file = await uploads(asha);
  const { id, p_story_id } = await posts(asha, [bela, chandra], file);
  // Four calls leave one view: bela's second is a repeat, dev is not a recipient, and asha is the
  // author. None of the extra calls may fail.
  for (const viewer of [bela, bela, dev, asha])
    await viewer.call('mark_story_viewed', { p_story_id });

  const shared = { stories: 1, file: true, listed: 1 };
  // The author sees both key slots and the view; bela sees one slot and not even the view she
  // caused.
  expect(await findings(asha, file.path)).toEqual({ ...shared, slots: 2, views: 1, counted: 1 });
  expect(await findings(bela, file.path)).toEqual({ ...shared, slots: 1, views: 0, counted: 0 });
  expect(await findings(dev, file.path)).toEqual(NOTHING);

  const refusal = 'This story is no longer available.';
  await expect(bela.call('set_story_replies', { p_story_id, p_allow: false })).rejects.toThrow(
    refusal,
  );
  await expect(
    bela.call('hide_story_from', { p_story_id, p_user_ids: [chandra.id] }),
  ).rejects.toThrow(refusal);
  // Unlike the two calls above, these attempts raise no error in the test, so only chandra's
  // unchanged access proves that they had no effect.
  await bela.call('delete_story', { p_story_id });
  await bucket(bela).remove([file.path]);
  expect(await findings(chandra, file.path)).toMatchObject(shared);

  // The second round deletes a story that is already gone, which must succeed so that a client can
  // retry.
  for (const _ of ['there', 'gone']) await asha.call('delete_story', { p_story_id });
  expect(await findings(chandra, file.path)).toEqual(NOTHING);
  // The array has to match in length too, so repeated views and the second deletion may not add
  // events. The empty object accepts any payload.
  await expect
    .poll(() => heard)
    .toMatchObject([
      ['story.new', {}],
      ['story.viewed', { story_id: id }],
      ['story.deleted', { story_id: id }],
    ]);
});

test('with read receipts off, no view is reported, even by a device that does not know the setting yet', async () => {
  const { asha, bela } = await friends();
  const heard = await asha.hears(`user:${asha.id}`);
  const { p_story_id } = await posts(asha, [bela]);
  const settings = { user_id: bela.id, read_receipts: false };
  await bela.client.from('user_settings').insert(settings).throwOnError();
  // The client still reports the view, as a device with outdated settings would, so the server has
  // to apply the setting itself.
  await bela.call('mark_story_viewed', { p_story_id });
  expect(await asha.call('count_story_views')).toEqual({});
  await asha.call('delete_story', { p_story_id });
  // The exact list rules out a `story.viewed` between the two events.
  await expect.poll(() => heard.map(([event]) => event)).toEqual(['story.new', 'story.deleted']);
});

test('people who may not get a story are skipped in the list of devices and when it is posted', async () => {
  const { asha, bela, chandra: blocking, dev: blocked } = await friends();
  const others = await senders(backend, 'stranger', 'intruder', 'addressed', 'bot');
  // The skipped first entry is the stranger, who has no chat with asha at all.
  const [, intruder, addressed, bot] = others;
  await intruder.startsChat(asha);
  // This person has only received a message, and has neither opened the chat nor answered.
  await asha.writes(await asha.startsChat(addressed));
  // With a chat started from both sides, only the row in `bots` is left as a reason to skip this
  // account.
  for (const chat of [asha.startsChat(bot), bot.startsChat(asha)]) await chat;
  await sql("insert into public.bots (user_id, owner_id, name) values ($1, $2, 'Bot')", [
    bot.id,
    bela.id,
  ]);
  await blocking.client.from('blocks').insert({ blocked_user_id: asha.id }).throwOnError();
  await asha.client.from('blocks').insert({ blocked_user_id: blocked.id }).throwOnError();
  const asked = [bela, blocking, blocked, ...others, asha];

  const devices: { user_id: string }[] = await asha.call('get_story_audience_devices', {
    p_user_ids: asked.map(({ id }) => id),
  });
  // The author's own device is listed next to bela's, yet the post below counts one recipient out
  // of eight people asked, so asha is not counted as her own recipient.
  expect(devices.map(({ user_id }) => user_id).sort()).toEqual([asha.id, bela.id].sort());
  expect((await posts(asha, asked)).recipients).toBe(1);
  expect((await bela.client.from('stories').select()).data).toHaveLength(1);
});

test('hiding a story from people or blocking them takes it away, and their devices are notified at once', async () => {
  const { asha, bela, chandra, dev } = await friends();
  const file = await uploads(asha);
  const { id, p_story_id } = await posts(asha, [bela, chandra, dev], file);
  const heard = await Promise.all([bela, chandra].map((who) => who.hears(`user:${who.id}`)));

  expect(await asha.call('hide_story_from', { p_story_id, p_user_ids: [bela.id] })).toBe(1);
  await asha.client.from('blocks').insert({ blocked_user_id: chandra.id }).throwOnError();
  for (const who of [bela, chandra]) expect(await findings(who, file.path)).toEqual(NOTHING);
  // Looks for one matching event among possibly others, since only the deletion matters here.
  for (const said of heard)
    await expect
      .poll(() => said)
      .toContainEqual(['story.deleted', expect.objectContaining({ story_id: id })]);
  expect(await findings(dev, file.path)).toMatchObject({ stories: 1 });

  // A retry after a lost response. This time, dev is not among the recipients.
  expect((await posts(asha, [], file)).recipients).toBe(0);
  // Posting the same id again replaces the audience, so an empty list takes the story away from
  // dev as well.
  expect(await findings(dev, file.path)).toEqual(NOTHING);
});

test('people cannot post with somebody else’s device or file, or upload a file that was not announced', async () => {
  const { asha, bela } = await friends();
  const file = await uploads(asha);
  await expect(posts(bela, [], file)).rejects.toThrow('has not arrived');
  // The derived object inherits bela's session and methods and overrides only the device id,
  // leaving bela herself unchanged.
  await expect(
    posts(Object.assign(Object.create(bela), { deviceId: asha.deviceId }), []),
  ).rejects.toThrow('not signed in');

  // Announces a second path for the same story and uploads nothing to it. The file that arrived
  // earlier at the first path does not count for this one.
  const announced = await asha.call('begin_story_upload', { p_story_id: file.id });
  await expect(posts(asha, [], { id: file.id, path: announced })).rejects.toThrow(
    'has not arrived',
  );
  // The first path was announced, but by asha; the second lies in bela's own folder, but was never
  // announced.
  for (const path of [announced, `${bela.id}/${file.id}/${randomUUID()}.bin`])
    expect((await bucket(bela).createSignedUploadUrl(path)).data).toBeNull();
});

test('an expired story cannot be read and is deleted with its file, and so is the file of a failed post', async () => {
  const { asha, bela } = await friends();
  const [expired, live, failed, underWay] = [
    await uploads(asha),
    await uploads(asha),
    await uploads(asha),
    await uploads(asha),
  ];
  const { p_story_id } = await posts(asha, [bela], expired);
  await bela.call('mark_story_viewed', { p_story_id });
  // Reads must stop at the expiry time itself, before any cleanup job has run, and for the author
  // too.
  await sql('update public.stories set expires_at = now() where id = $1', [expired.id]);
  for (const who of [asha, bela]) expect(await findings(who, expired.path)).toEqual(NOTHING);

  await posts(asha, [], live);
  // `failed` and `underWay` are both uploaded but unposted. Only the age set here separates them,
  // so the job must remove the first and spare the second.
  await sql(
    "update public.story_uploads set created_at = now() - interval '7 hours' where path = $1",
    [failed.path],
  );
  await runJob(backend, 'expired stories');
  await runJob(backend, 'files without a story');
  // `^@` means "starts with", which limits the result to files under asha's id and keeps those of
  // other tests out.
  const stored = async () =>
    (await sql<{ name: string }>('select name from storage.objects where name ^@ $1', [asha.id]))
      .map(({ name }) => name)
      .sort();
  await expect.poll(stored).toEqual([live.path, underWay.path].sort());
  // Selecting no columns still returns an empty object per row, so an empty array proves that no
  // rows are left.
  for (const table of ['story_recipients', 'story_views'])
    expect(await sql(`select from public.${table} where story_id = $1`, [expired.id])).toEqual([]);
});

test('lists of devices and views are not cut off at 1,000, and posting to so many people is limited', async () => {
  const [asha] = await senders(backend, 'asha');
  const many = await crowd(backend, 1100);
  const p_user_ids = many.map(({ id }) => id);
  // Builds the chats in bulk, with the smaller id first in each pair. Unnesting the pair gives two
  // members per chat, 2,200 rows for 1,100 people, all marked as having taken part.
  await sql(
    `with chats as (
       insert into public.conversations (conversation_type, direct_pair)
       select 'direct', array[least($1::uuid, id), greatest($1, id)] from unnest($2::uuid[]) id returning id, direct_pair
     ), devices as (
       insert into public.devices (user_id, identity_public_key) select unnest($2::uuid[]), repeat('k', 43)
     )
     insert into public.conversation_members
       (conversation_id, user_id, has_taken_part, joined_at, last_delivered_at, last_read_at)
     select id, unnest(direct_pair), true, now(), now(), now() from chats`,
    [asha.id, p_user_ids],
  );
  // 1,100 devices of the crowd plus asha's own, which is included although her id was not asked
  // for.
  expect(await asha.call('get_story_audience_devices', { p_user_ids })).toHaveLength(1101);
  const { id, recipients } = await posts(asha, many);
  await sql('insert into public.story_views select $1, unnest($2::uuid[])', [id, p_user_ids]);
  expect([recipients, await asha.call('count_story_views')]).toEqual([1100, { [id]: 1100 }]);

  // Leaves a hundredth of the allowance for deliveries.
  await sql(
    `update public.allowances set whole_at = now() + refilled_in * 0.99 from public.limits
     where user_id = $1 and limits.kind = 'deliveries' and allowances.kind = limits.kind`,
    [asha.id],
  );
  // The large post is refused as a whole, and what remains of the allowance must still cover five
  // recipients afterwards.
  await expect(posts(asha, many)).rejects.toThrow('too fast');
  expect((await posts(asha, many.slice(0, 5))).recipients).toBe(5);
});

test('people can neither read nor change somebody else’s story audience', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const row = { user_id: asha.id, except_user_ids: [bela.id] };
  await asha.client.from('story_privacy').upsert(row).throwOnError();
  // Asha's row exists by now, so the empty result comes from the access rules. Reading hides the
  // row silently, whereas writing it gives an error.
  expect((await bela.client.from('story_privacy').select()).data).toEqual([]);
  const forged = await bela.client.from('story_privacy').upsert({ ...row, except_user_ids: [] });
  expect(forged.error).not.toBeNull();
});
