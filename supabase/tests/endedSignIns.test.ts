/*
 * Checks what remains open to a device after it was logged out, which additions to procedure calls
 * are refused, and what is left after an account is deleted. `scene` first builds one large set of
 * shared data, and the tests then go through the tables and procedures that the catalogue lists.
 * Whatever still answers, or still holds an id, is collected by name and compared with a short
 * list of exceptions. A new table or procedure therefore fails a test until it refuses or is added
 * to such a list on purpose.
 */
import { randomUUID } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { createClient } from '@supabase/supabase-js';
import { expect, test } from 'vitest';
import type { Claims } from '../../dev-backend/database.ts';
import { ownBackend } from '../../test/backend.ts';
import { key, publish, rightsOn, runJob, type Sender, senders } from './sender.fixture.ts';
import { addFile, makeSpace, say, upload } from './space.fixture.ts';

// These tests read the catalogue of the database, so they also cover tables and procedures that are
// added later.

const backend = await ownBackend();
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));
const names = async (text: string) => (await sql<{ name: string }>(text)).map(({ name }) => name);
/**
 * Uses the secret key instead of a person's session, for steps that belong to the server: storing
 * the media file and deleting the account.
 */
const operator = createClient(backend.address, backend.tokens.secretKey, {
  auth: { persistSession: false },
});

/**
 * One row of `pg_proc`. `parameters` and `types` have the same order, and `asksApi` pairs them by
 * position.
 */
interface Procedure {
  name: string;
  parameters: string[];
  types: string[];
  /**
   * True for volatile procedures, the kind that PostgreSQL allows to change data.
   */
  hasEffects: boolean;
}

const tables = await names(`select tablename as name from pg_tables where schemaname = 'public'`);
/**
 * `proargnames` also contains the names of output columns, so it is cut to the number of inputs.
 * It is null for a procedure without named parameters, which becomes an empty list here.
 */
const procedures = await sql<Procedure>(
  `select proname as name, coalesce(proargnames[:pronargs], '{}') as parameters,
     proargtypes::oid[]::regtype[]::text[] as types, provolatile = 'v' as "hasEffects" from pg_proc
   where pronamespace = 'public'::regnamespace and has_function_privilege('authenticated', oid, 'execute')`,
);

const store = async ({ client }: Sender, bucket: string, path: string) => {
  // A backup is stored twice at the same path, once in `scene` and once after the logout. Without
  // `upsert` the second attempt would fail as a duplicate, and the test would not show whether the
  // logout matters.
  const options = { contentType: 'application/octet-stream', upsert: bucket === 'halu-backups' };
  const { error } = await client.storage.from(bucket).upload(path, new Uint8Array(5), options);
  // The storage client returns errors instead of throwing them, so without this line a failed
  // setup would go unnoticed.
  if (error) throw error;
};

/** Creates one thing of each kind for Asha, most of them shared with the others. */
async function scene() {
  const [asha, bela, chitra, bot] = await senders(backend, 'asha', 'bela', 'chitra', 'bot');
  const device = { p_device_id: asha.deviceId };
  const insert = (table: string, row: object) => asha.client.from(table).insert(row).throwOnError();
  // A bot is an ordinary account with a row that names its owner. The deletion test expects it to
  // disappear together with Asha.
  await sql(`insert into public.bots (user_id, owner_id, name) values ($1, $2, 'Bot')`, [
    bot.id,
    asha.id,
  ]);
  await publish(asha.client, asha.deviceId, 2);
  await insert('push_tokens', {
    device_id: asha.deviceId,
    token: randomUUID(),
    platform: 'android',
  });
  await insert('user_settings', { user_id: asha.id });
  await insert('story_privacy', { user_id: asha.id });
  await asha.call('set_discoverability', { p_by_email: true, p_by_phone: true });
  await asha.call('discovery_lookup', { p_prefixes: ['abcd'] });
  await asha.call('touch_last_seen');
  await asha.call('create_transfer_request', { p_ephemeral_public_key: key('t') });
  await store(asha, 'halu-backups', `${asha.id}/backup.bin`);

  const chat = await asha.startsChat(bela);
  await bela.startsChat(asha);
  await asha.call('pin_conversation', { p_conversation_id: chat, p_pinned: true });
  // The order matters: `create_media` returns the name under which the file is stored, the file
  // has the announced 5 bytes, and the message refers to the media after it was confirmed.
  const media = await asha.call('create_media', { p_conversation_id: chat, p_size: 5 });
  await operator.storage.from('halu-media').upload(media, new Uint8Array(5));
  await asha.call('confirm_media', { p_media_id: media });
  await asha.writes(chat, { message_type: 'media', media_id: media });
  // Nobody answers this call, so it is still ringing when the account is deleted, and Bela is told
  // that it was cancelled.
  const ringing = await bela.call('start_direct_call', {
    p_conversation_id: chat,
    p_call_type: 'voice',
    p_device_id: bela.deviceId,
  });

  // After Asha, her bot has been in the group for longest.
  const group = await asha.startsGroup(bot);
  await asha.call('add_group_members', { p_conversation_id: group, p_member_ids: [bela.id] });
  await asha.writes(group);
  await bela.writes(group, { ciphertext: 'by Bela' });
  const p_call_id = await asha.call('start_group_call', {
    p_conversation_id: group,
    p_call_type: 'voice',
    ...device,
  });
  // Bela joins as well, so that the deletion test can check that her part in the call goes on
  // without Asha.
  for (const who of [asha, bela])
    await who.call('join_group_call', { p_call_id, p_device_id: who.deviceId });
  const community = await asha.call('create_community', { p_name: 'Town', p_description: '' });
  await asha.call('link_group_to_community', {
    p_community_id: community,
    p_conversation_id: group,
  });

  const channel = await asha.call('create_channel', {
    p_name: 'News',
    p_handle: `news_${asha.id.slice(0, 8)}`,
    p_description: '',
    p_visibility: 'public',
  });
  await bot.call('follow_channel', { p_channel_id: channel });
  // Both become admins, but the bot goes with Asha, so the channel has to pass to Bela. The bot
  // was also its follower, which is why the count is 0 afterwards.
  for (const { id } of [bot, bela])
    await asha.call('add_channel_admin', { p_channel_id: channel, p_user_id: id });
  const post = randomUUID();
  await asha.call('publish_channel_post', { p_id: post, p_channel_id: channel, p_body: 'Hi' });
  await asha.call('react_to_channel_post', { p_post_id: post, p_emoji: '👍' });

  const story = randomUUID();
  // The procedure chooses the path. The file has to be there before `post_story` refers to it.
  const storyFile = await asha.call('begin_story_upload', { p_story_id: story });
  await store(asha, 'halu-stories', storyFile);
  await asha.call('post_story', {
    p_story_id: story,
    p_story_type: 'media',
    p_ciphertext: 'sealed',
    p_media_path: storyFile,
    p_recipients: [{ user_id: bela.id, key_slots: {} }],
    ...device,
  });

  // Of these members, Chitra and Bela remain after the deletion. Chitra is named first, but Bela
  // gets the staff role below, and the deletion test expects Bela to be the next owner.
  const space = await makeSpace(asha, 'community', bot, chitra, bela);
  await asha.call('space_set_member_roles', {
    p_space: space.id,
    p_user: bela.id,
    p_roles: [space.staff],
  });
  // Has no other members, so nobody can take it over, and the deletion test looks for its id among
  // the traces.
  const lonely = await makeSpace(asha, 'private');
  const url = await upload(asha, `${space.id}/sent.png`);
  const said = await say(asha, space.open, 'Look', { p_attachments: [{ url }] });
  // Belongs to no message, so deleting the messages of Asha would not be enough to find this file.
  await upload(asha, `${space.id}/never-sent.png`);
  // The folder is Asha's, but it also holds a file of Bela. After the deletion, the folder and
  // Bela's file remain, and Asha's file is gone.
  const folder = await addFile(asha, space.id);
  for (const who of [asha, bela])
    await addFile(who, space.id, {
      p_parent: folder.id,
      p_url: await upload(who, `${space.id}/${who.id}.png`),
    });
  await say(bela, space.open, 'by Bela');
  await asha.call('space_join_voice', { p_channel: space.stage });

  // The topic of a hidden channel uses its view id instead of its own id, so the id is read
  // directly from the table.
  const [view] = await sql<{ id: string }>(
    'select view_id as id from public.space_channels where id = $1',
    [space.hidden],
  );
  // Has to contain topics that Asha may use while she is signed in. The logout test checks this
  // first, since a topic that was closed from the start would prove nothing.
  const topics = [
    ...['user', 'spuser', 'presence'].map((kind) => `${kind}:${asha.id}`),
    ...['conversation', 'group'].map((kind) => `${kind}:${group}`),
    `call:${p_call_id}`,
    `channel:${channel}`,
    `space:${space.id}`,
    `spch:${space.open}`,
    `spview:${view?.id}`,
  ];
  const made = { chat, group, community, channel, story, storyFile, media, space, lonely, said };
  return { asha, bela, bot, topics, ringing, groupCall: p_call_id, ...made };
}

/** Ids that exist, because some procedures check the caller only if they find something. */
const parametersFor = (made: Awaited<ReturnType<typeof scene>>): Record<string, unknown> => ({
  p_call_id: made.groupCall,
  p_device_id: made.asha.deviceId,
  p_story_id: made.story,
  p_channel_id: made.channel,
  p_community_id: made.community,
  p_channel: made.space.open,
  p_channels: [made.space.open],
  p_marks: {},
  p_since: '-infinity',
  p_receipts: [{ conversation_id: made.chat, kind: 'read' }],
  p_space: made.space.id,
  p_message: made.said.id,
  p_bot_id: made.bot.id,
});

/**
 * Procedures that may answer a logged-out device. Their results depend only on the parameters or
 * the topic, and reveal nothing about people.
 */
const OF_NOBODY = [
  'username_available',
  'channel_handle_available',
  'are_bot_commands',
  'is_bot_address',
  'is_name',
  'space_invite_works',
  'topic_id',
  'is_my_space_topic',
  'may_use_channel_topic',
  'may_hear_view',
];

test('a device that was logged out is refused by every table, procedure, function, bucket and topic', async () => {
  const made = await scene();
  const { asha, topics, space, storyFile } = made;
  const { client } = asha;
  // `rightsOn` returns separate lists for receiving and sending. One entry in either is enough.
  const mayUse = async (topic: string) =>
    Object.values(await rightsOn(backend, asha, topic)).flat().length > 0;
  for (const topic of topics) expect(await mayUse(topic), topic).toBe(true);
  const late = `${space.id}/late.png`;
  // Announces the upload while the device is still signed in, with the 5 bytes that `bytes` has.
  // The later attempt then does not fail just because nobody had announced the file.
  await asha.call('space_begin_upload', { p_name: late, p_size: 5 });
  // Changes the row of the device and does not sign out the client, which goes on sending requests
  // as before.
  await sql('update public.devices set revoked_at = now() where id = $1', [asha.deviceId]);

  // Collects the names of everything that still answers, so that a failure shows all of them at
  // once.
  const served: string[] = [];
  for (const topic of topics) if (await mayUse(topic)) served.push(topic);
  // An empty list is not a refusal, because the app would believe that its chats were deleted.
  for (const table of tables) {
    const [{ data }, rows] = [
      await client.from(table).select(),
      await sql(`select from public.${table}`),
    ];
    // `data` is null after an error. A table without rows is skipped, because an empty answer is
    // correct there.
    if (data && rows.length > 0) served.push(table);
  }
  const known = parametersFor(made);
  for (const { name, parameters } of procedures) {
    // Every parameter is sent, with null if no value is known. The API finds a procedure by the
    // names of its parameters, so a missing one could cause an error that looks like a refusal.
    const { error } = await client.rpc(
      name,
      Object.fromEntries(parameters.map((one) => [one, known[one] ?? null])),
    );
    if (!error && !OF_NOBODY.includes(name)) served.push(name);
  }
  // The pattern leaves out names with an underscore or a dot, such as `_shared`, which holds
  // common code and is not a function.
  for (const name of readdirSync('supabase/functions').filter((name) => /^[a-z-]+$/.test(name)))
    if (!(await client.functions.invoke(name, { body: {} })).error) served.push(name);
  const backup = `${asha.id}/backup.bin`;
  // `store` throws, while the other calls return their error. The two handlers give it the same
  // shape, so that one loop can check them all.
  const files = {
    backup: client.storage.from('halu-backups').download(backup),
    story: client.storage.from('halu-stories').download(storyFile),
    newBackup: store(asha, 'halu-backups', backup).then(
      () => ({ error: null }),
      (error) => ({ error }),
    ),
    spaceFile: client.storage.from('space-media').upload(late, 'bytes'),
  };
  for (const [name, answer] of Object.entries(files)) if (!(await answer).error) served.push(name);
  // `announcements` is an empty list for everybody, `call_heartbeat` returns that the device is no
  // longer in the call, and `take_place` runs before every request.
  expect(served.sort()).toEqual(['announcements', 'call_heartbeat', 'take_place']);
});

/**
 * Calls a procedure with the same statement as the API. The columns and filters that a caller adds
 * are in its last part.
 */
function asksApi(claims: Claims, asked: Procedure, known: object, columns: string, tests = '') {
  const { name, parameters, types } = asked;
  // Yields entries such as `"p_username" text`. The template below joins the array with commas.
  const sent = parameters.map((one, at) => `"${one}" ${types[at]}`);
  const body = `LATERAL (SELECT * FROM json_to_record(json_data) AS _(${sent})) pgrst_body,`;
  const values = parameters.map((one) => `"${one}" := pgrst_body."${one}"`);
  // `json_to_record` needs at least one column, so `body` is left out for a procedure without
  // parameters. Otherwise the statement would be a syntax error.
  const text = `WITH pgrst_source AS (SELECT pgrst_call.pgrst_scalar
      FROM (SELECT $1::json AS json_data) pgrst_payload, ${sent.length ? body : ''}
      LATERAL (SELECT "public"."${name}"(${values}) pgrst_scalar) pgrst_call)
    SELECT json_agg(_postgrest_t) AS body
    FROM (SELECT ${columns} FROM "pgrst_source" AS "f" ${tests}  LIMIT 1) _postgrest_t`;
  // Parameters that `known` does not contain become null in `json_to_record`, so the same object
  // serves every procedure.
  return backend.database.asCaller(claims, (query) => query(text, [known]));
}

/**
 * There is no column `concat`, so PostgreSQL reads this as the function `concat` applied to the
 * row. The filter thus works for a result of any type.
 */
const SLOW_TEST = `WHERE  "f"."concat" ~ 'slow'`;
const REFUSAL = 'The answer of a procedure is given whole.';

test('no procedure accepts a filter, which could prolong its locks or undo its charge', async () => {
  const made = await scene();
  const others: string[] = [];
  for (const procedure of procedures.filter(({ hasEffects }) => hasEffects)) {
    const answer = asksApi(made.asha.claims, procedure, parametersFor(made), '"f".*', SLOW_TEST);
    // A call that succeeds gives an empty text, so it ends up in `others` just like a call that
    // fails with another error.
    const refusal = await answer.then(() => '', String);
    if (!refusal.includes(REFUSAL)) others.push(procedure.name);
  }
  // These procedures find no row to work on here, and fail earlier with another error.
  expect(others.sort()).toEqual([
    'approve_device_link',
    'approve_group_join_request',
    'approve_transfer_request',
    'confirm_media',
    'delete_message',
    'deny_group_join_request',
    'finish_transfer_upload',
  ]);
});

test('signed-out callers cannot add filters, sorting, casts or columns to procedure calls', async () => {
  for (const procedure of procedures) {
    if (!['take_place', 'username_available'].includes(procedure.name)) continue;
    const asks = (columns: string, tests?: string) =>
      asksApi({ role: 'anon' }, procedure, { p_username: 'asha' }, columns, tests);
    // The plain call has to succeed first, which shows that the errors below come from the
    // additions.
    await asks('"f".*');
    for (const [columns, tests] of [
      ['"f".*', SLOW_TEST],
      ['"f".*', ' ORDER BY "f"."concat" '],
      ['CAST( "f"."concat" AS int ) AS "pgrst_scalar"'],
      ['"f".*, "f".*'],
    ] as const)
      await expect(asks(columns, tests), columns + tests).rejects.toThrow(REFUSAL);
  }
});

/**
 * Tables that may still contain the id of a deleted account, or of something that was deleted with
 * it. The id stays only for minutes, or in rows that belong to others, or so that it is not used
 * again.
 */
const KEEP_THE_ID = [
  'announcements',
  'conversations',
  'former_ids',
  'message_buzzes',
  'space_audit_log',
  'space_files',
];

test('deleting an account deletes all its data, and other people keep what they shared with it', async () => {
  const { asha, bela, bot, ...made } = await scene();
  const { chat, group, channel, community, space, lonely, said, story, ringing, groupCall } = made;
  // Listening starts before the deletion, because the events are sent while it happens.
  const [told, toldInChannel] = [
    await bela.hears(`user:${bela.id}`),
    await bela.hears(`spch:${space.open}`),
  ];
  const toldHer = await asha.hears(`user:${asha.id}`);
  // Belongs to Bela, so that the check of her files can show that the jobs do not remove too much.
  await store(bela, 'halu-backups', `${bela.id}/backup.bin`);
  // Both have requested a code for a phone number, but have not entered it.
  await sql(
    `update auth.users set phone_change = id::text, phone_change_token = 'code' where id in ($1, $2)`,
    [asha.id, bot.id],
  );

  expect((await operator.auth.admin.deleteUser(asha.id)).error).toBeNull();

  // Events arrive some time after the call has returned, so these checks repeat until they
  // succeed.
  await expect.poll(() => toldHer).toContainEqual(['device.revoked', expect.anything()]);
  await expect
    .poll(() => told)
    .toEqual(
      expect.arrayContaining([
        ['call.status', expect.objectContaining({ call_id: ringing, status: 'cancelled' })],
        ['story.deleted', expect.objectContaining({ story_id: story })],
        ['chats.changed', expect.anything()],
      ]),
    );
  await expect.poll(() => JSON.stringify(toldInChannel)).toContain(said.id);

  await expect(bela.writes(chat)).rejects.toThrow('This account no longer exists.');
  expect(await bela.reads(group)).toEqual(['by Bela']);
  // Works only for an owner, so this also shows that the group has passed to Bela and not to the
  // bot, which had been there longer.
  await bela.call('delete_group', { p_conversation_id: group });
  expect(
    await bela.call('call_heartbeat', { p_call_id: groupCall, p_device_id: bela.deviceId }),
  ).toBe(true);
  expect(await bela.call('my_communities')).toMatchObject([{ id: community, my_role: 'owner' }]);
  expect(await bela.call('my_channels')).toMatchObject([
    { id: channel, my_role: 'owner', follower_count: 0 },
  ]);
  expect(await bela.call('space_list_mine')).toMatchObject([{ ownerId: bela.id, memberCount: 2 }]);
  expect(await bela.call('space_list_files', { p_space: space.id })).toMatchObject([
    { uploader_id: bela.id },
    { is_folder: true },
  ]);

  // The files are removed by jobs and not by the deletion itself. They run here at once instead of
  // on their schedule.
  for (const job of await names('select jobname as name from cron.job')) await runJob(backend, job);
  await expect
    .poll(() =>
      names(
        `select name from storage.objects where owner_id = '${asha.id}' or name = '${made.media}'`,
      ),
    )
    .toEqual([]);
  expect(
    await names(
      `select bucket_id as name from storage.objects where owner_id = '${bela.id}' order by 1`,
    ),
  ).toEqual(['halu-backups', 'space-media']);
  // The jobs run again now that the files are gone, before the tables are searched.
  for (const job of await names('select jobname as name from cron.job')) await runJob(backend, job);
  // A regular expression that matches any one of the four ids.
  const traces = [asha.id, asha.deviceId, bot.id, lonely.id].join('|');
  const left = (
    await names(
      tables
        .map(
          (table) => `select '${table}' as name from public.${table} t where t::text ~ '${traces}'`,
        )
        .join(' union '),
    )
  ).sort();
  // Compares the exact list, so a table that no longer keeps an id has to be taken out of it. The
  // list has to stay in alphabetical order.
  expect(left).toEqual(KEEP_THE_ID);
});
