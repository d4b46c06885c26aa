/*
 * Tests that the backend limits how much an account can do, how large its rows and texts can be,
 * and how many devices and simultaneous requests it can have. People act through their own
 * clients, while `sql` works as the database owner to prepare rows, refill allowances and read
 * what was charged. The tests share one backend, a crowd of 255 people and a lowered limit for
 * transfers, all set up before the first test. Several tests hold locks in an owner transaction
 * while clients send requests, so the order in which promises start and are awaited matters there.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { PUBLIC_KEY } from '../../dev-backend/tokens.ts';
import { ownBackend } from '../../test/backend.ts';
import { crowd, key, type Sender, senders } from './sender.fixture.ts';
import { addFile, makeSpace } from './space.fixture.ts';

const backend = await ownBackend();
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));
const many = await crowd(backend, 255);

const TOO_FAST = 'You are doing that too fast. Wait a moment and try again.';

/**
 * Works with the person's own rights, unlike `sql`. Without `throwOnError` the client would return
 * a refusal as a value, and the tests that expect a rejection would fail.
 */
const inserts = async ({ client }: Sender, table: string, rows: object) =>
  client.from(table).insert(rows).throwOnError();
/**
 * A new id each time keeps repeated inserts from failing as duplicates before they reach a limit.
 */
const event = ({ deviceId }: Sender, ciphertext = 'sealed') => ({
  id: randomUUID(),
  sender_device_id: deviceId,
  ciphertext,
});
const report = { reported_user_id: many[0]?.id, reason: 'spam' };

/**
 * Runs once, and each `await popularPost` gets the same post. The follower count is written
 * directly, which makes the channel count as large without a hundred accounts following it.
 */
const popularPost = (async () => {
  const [editor] = await senders(backend, 'editor');
  const names = { p_name: 'News', p_handle: 'news', p_description: null };
  const p_channel_id = await editor.call('create_channel', { ...names, p_visibility: 'public' });
  await sql('update public.channels set follower_count = 100 where id = $1', [p_channel_id]);
  const p_id = randomUUID();
  await editor.call('publish_channel_post', { p_id, p_channel_id, p_body: 'Hi' });
  return p_id;
})();

// The test uses a lower limit, because reaching the real one would take a thousand pieces.
await sql(`update public.limits set amount = 3000000 where kind = 'transfers'`);
/**
 * Makes a new, already approved request on each call, so a flood can insert piece 0 again and
 * again without repeating a request and index.
 */
const transferOf = async ({ id }: Sender) => {
  const [request] = await sql<{ id: string }>(
    `insert into public.device_link_requests
      (kind, user_id, status, receiver_public_key, expires_at, data_expires_at)
    values ('transfer', $1, 'approved', $2, now(), now() + interval '1 hour') returning id`,
    [id, key('t')],
  );
  return request?.id;
};

type Flood = (who: Sender, chat: string) => Promise<unknown>;

// The number in each row is how many actions must pass at least. For the pieces of history, 11 x
// 262,000 = 2,882,000 still fits the 3,000,000 set above, while a twelfth would make 3,144,000.
test.each<[string, number, Flood]>([
  ['rows in a full group', 77, (who, chat) => who.writes(chat, { message_type: 'control' })],
  ['megabytes', 10, (who, chat) => who.writes(chat, { ciphertext: 'x'.repeat(1_000_000) })],
  ['full groups', 10, (who) => who.startsGroup(...many)],
  [
    'events for own devices',
    100,
    (who) => inserts(who, 'self_sync_events', event(who, key('x', 100_000))),
  ],
  [
    'reactions in a large channel',
    200,
    async (who) =>
      who.call('react_to_channel_post', { p_post_id: await popularPost, p_emoji: '👍' }),
  ],
  [
    'pieces of history',
    11,
    async (who) =>
      inserts(who, 'device_transfer_chunks', {
        request_id: await transferOf(who),
        idx: 0,
        ciphertext: key('x', 262_000),
      }),
  ],
  ['reports', 20, (who) => inserts(who, 'reports', report)],
  [
    'large files',
    40,
    (who, chat) => who.call('create_media', { p_conversation_id: chat, p_size: 50_000_000 }),
  ],
])('%s get an error message after about %i, and pass again later', async (_, count, once) => {
  const [asha] = await senders(backend, 'asha');
  const chat = await asha.startsGroup(...many);
  // Declared outside `flood`, so that the number is still known after the rejection.
  let passed = 0;
  const flood = async () => {
    // `passed` grows only after an action succeeded. The loop gives up at one and a half times the
    // count, as an allowance may refill a little meanwhile: with 10, the error has to come after
    // 10 to 14 successes. If it never comes, `flood` resolves and the expectation below fails.
    for (; passed < 1.5 * count; passed++) await once(asha, chat);
  };
  await expect(flood()).rejects.toThrow(TOO_FAST);
  expect(passed).toBeGreaterThanOrEqual(count);
  // Stands in for waiting: the allowance counts as whole again from this moment.
  await sql('update public.allowances set whole_at = now() where user_id = $1', [asha.id]);
  await once(asha, chat);
});

test('every kind of allowance is charged when people use what it is for', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const group = await asha.startsGroup(bela);
  const community = await makeSpace(asha);
  const p_space = community.id;
  const channel = { p_name: 'News', p_handle: 'paid_news', p_description: null };
  const p_channel_id = await asha.call('create_channel', { ...channel, p_visibility: 'public' });
  const invite = { p_channel: null, p_max_uses: 0, p_max_age: 0 };
  const room = { p_type: 'text', p_name: 'garden', p_private: false, p_allow_roles: [] };
  const noMore = { p_parent: null, p_topic: null, p_user_limit: null };

  // The keys have to match the kinds in `public.limits`. That table is read without an order, so
  // no entry may depend on another having run; what they share is created above.
  const uses: Record<string, () => Promise<unknown>> = {
    deliveries: () => asha.writes(group),
    bytes: () => asha.writes(group),
    devices: () => inserts(asha, 'devices', { identity_public_key: key('n') }),
    memberships: () => asha.startsGroup(bela),
    uploads: () => asha.call('create_media', { p_conversation_id: group, p_size: 5 }),
    'gif searches': () => asha.call('pay_gif_search'),
    searches: () => asha.call('search_profiles', { p_query: 'bela' }),
    reports: () => inserts(asha, 'reports', report),
    'group changes': () =>
      asha.call('set_group_member_role', {
        p_conversation_id: group,
        p_user_id: bela.id,
        p_role: 'admin',
      }),
    'new groups': () => asha.startsGroup(),
    'new channels': () =>
      asha.call('create_channel', { ...channel, p_handle: 'more_news', p_visibility: 'private' }),
    'channel posts': () =>
      asha.call('publish_channel_post', { p_id: randomUUID(), p_channel_id, p_body: 'Hi' }),
    'channel images': () =>
      asha.call('announce_channel_image', { p_channel_id, p_path: `${p_channel_id}/a.png` }),
    'channel requests': () => bela.call('follow_channel', { p_channel_id }),
    'strangers rung': async () =>
      asha.call('start_direct_call', {
        p_conversation_id: await asha.startsChat(bela),
        p_call_type: 'voice',
        p_device_id: asha.deviceId,
      }),
    calls: () =>
      asha.call('start_group_call', {
        p_conversation_id: group,
        p_call_type: 'voice',
        p_device_id: asha.deviceId,
      }),
    lookups: () => asha.call('discovery_lookup', { p_prefixes: ['abcd'] }),
    'phone codes': () => asha.call('resume_phone_request', { p_phone: '' }),
    stories: () =>
      asha.call('post_story', {
        p_story_id: randomUUID(),
        p_device_id: asha.deviceId,
        p_story_type: 'text',
        p_ciphertext: 'sealed',
        p_media_path: null,
        p_recipients: [],
      }),
    'story files': () => asha.call('begin_story_upload', { p_story_id: randomUUID() }),
    bots: () => asha.call('begin_bot', { p_username: 'paid_bot' }),
    transfers: () => asha.call('create_transfer_request', { p_ephemeral_public_key: key('t') }),
    'space channels': () => asha.call('space_create_channel', { p_space, ...room, ...noMore }),
    'space searches': () =>
      asha.call('space_search_messages', { p_space, p_query: 'x', p_from: null }),
    'space invites': () => asha.call('space_create_invite', { p_space, ...invite }),
    'space folders': () => addFile(asha, p_space),
    spaces: () => makeSpace(asha),
  };
  const free: string[] = [];
  for (const { kind } of await sql<{ kind: string }>('select kind from public.limits')) {
    // Starts each kind from nothing, so a row found afterwards comes from this one use. The query
    // below names no user, because `bela` pays for the channel request.
    await sql('delete from public.allowances');
    // A kind that has no entry here does nothing and ends up in `free`, so a new limit fails this
    // test until someone adds a use for it.
    await uses[kind]?.();
    const paid = await sql('select from public.allowances where kind = $1', [kind]);
    if (paid.length === 0) free.push(kind);
  }
  expect(free).toEqual([]);
});

test('30 long messages can be forwarded to 5 small chats without reaching a limit', async () => {
  const [asha] = await senders(backend, 'asha');
  for (let n = 0; n < 5; n++) {
    const chat = await asha.startsGroup(...many.slice(0, 20));
    // There is no expectation, because a refused message rejects and fails the test. In all, 5 x
    // 30 = 150 messages of 20,000 characters go to 20 other members each.
    for (let copy = 0; copy < 30; copy++) await asha.writes(chat, { ciphertext: key('x', 20_000) });
  }
});

test('inserting two rows at once, or a row that is too large, is refused', async () => {
  const [asha] = await senders(backend, 'asha');
  // The rows of a pair differ in id or key where these are given, and the table name is passed to
  // `expect` to show which case failed.
  for (const [table, rows] of Object.entries({
    self_sync_events: [event(asha), event(asha)],
    reports: [report, report],
    devices: [{ identity_public_key: key('a') }, { identity_public_key: key('b') }],
  }))
    await expect(inserts(asha, table, rows), table).rejects.toThrow('only one row');

  // One character above the size that the flood of events for own devices sends successfully.
  const long = key('x', 100_001);
  for (const [table, row] of Object.entries({
    self_sync_events: event(asha, long),
    push_tokens: { device_id: asha.deviceId, token: key('x', 600), platform: 'android' },
  }))
    await expect(inserts(asha, table, row), table).rejects.toThrow('check constraint');
});

test('a text of several megabytes is refused before the procedure waits for any lock', async () => {
  const [asha] = await senders(backend, 'asha');
  const named = { p_name: key('x', 9_000_000), p_description: null, p_visibility: null };
  const changes = { ...named, p_avatar_data: null, p_clear_avatar: false };
  const community = { p_name: 'Valley', p_description: null };
  const p_community_id = await asha.call('create_community', community);
  const p_conversation_id = await asha.startsGroup();
  const channel = { p_name: 'News', p_description: null, p_visibility: 'private' };
  const p_channel_id = await asha.call('create_channel', { ...channel, p_handle: 'huge_news' });
  // The procedures for groups and communities get no `p_visibility`. PostgREST finds a function by
  // its parameter names, so an extra one would cause a different error.
  const { p_visibility, ...ofGroup } = changes;
  const space = await makeSpace(asha);
  await backend.database.asOwner(async (query) => {
    // A procedure that waits for these locks checks the size too late.
    await query('select from public.conversations for update');
    await query('select from public.channels for update');
    // These locks last until the callback ends, which is after the loop. A procedure that needs
    // one before it checks the size would hang here instead of answering.
    await query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [space.id]);
    for (const [procedure, parameters] of Object.entries({
      update_group_info: { ...ofGroup, p_conversation_id },
      update_community: { ...ofGroup, p_community_id },
      update_channel: { ...changes, p_channel_id },
      publish_channel_post: { p_id: randomUUID(), p_channel_id, p_body: named.p_name },
      send_message: asha.message(p_conversation_id, { ciphertext: named.p_name }),
      space_set_nickname: { p_space: space.id, p_user: asha.id, p_nick: named.p_name },
      space_update_channel: { p_channel: space.open, p_patch: { name: named.p_name } },
    }))
      await expect(asha.call(procedure, parameters), procedure).rejects.toThrow('too long');
  });
});

test('if 30 devices register at once, only ten stay active', async () => {
  const [asha] = await senders(backend, 'asha');
  await Promise.all(
    Array.from({ length: 30 }, (_, n) =>
      backend.database.asOwner(async (query) => {
        // The padding gives each device its own key of 43 characters. A failed insert would reject
        // `Promise.all`, so all 30 have to succeed, and the limit shows only in how many are not
        // revoked.
        await query('insert into public.devices (user_id, identity_public_key) values ($1, $2)', [
          asha.id,
          String(n).padStart(43, 'k'),
        ]);
        // Keeps the transaction open, so that the registrations overlap.
        await query('select pg_sleep(0.02)');
      }),
    ),
  );
  const active = 'select from public.devices where user_id = $1 and revoked_at is null';
  expect(await sql(active, [asha.id])).toHaveLength(10);
});

// A call hangs while another transaction holds lock 1 exclusively, and so occupies a request for
// as long as a test wants. The lock is shared, so the waiting calls do not hold up one another.
await sql(`create function public.wait_long() returns void language sql security definer
  as 'select pg_advisory_xact_lock_shared(1)'`);
await sql('grant execute on function public.wait_long to authenticated');

test('a logged-out device can occupy only three of the ten requests that its account can have at a time', async () => {
  const [asha] = await senders(backend, 'asha');
  const intruder = await backend.signedInAgain(asha);
  // Ends the session in the database while the client keeps its token, so its requests still
  // arrive.
  await sql('delete from auth.sessions where id = $1', [intruder.sessionId]);
  await backend.database.asOwner(async (query) => {
    await query('select pg_advisory_xact_lock(1)');
    let refused = 0;
    // Not awaited, since the requests that get a place cannot finish before the lock is released.
    // Calling `then` is also what makes the client send the request.
    for (let request = 0; request < 10; request++)
      void intruder.rpc('wait_long').then(({ error }) => {
        if (error?.message === 'Not signed in') refused++;
      });
    // Three of the ten requests wait for the lock and seven are refused. This has to be polled
    // inside the callback, while the lock is held.
    await expect.poll(() => refused).toBe(7);
  });
});

test('an account can have ten requests at a time, and more are refused at once', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const asksFunction = () => asha.client.functions.invoke('turn-credentials');
  await asksFunction();

  const headers = {
    apikey: PUBLIC_KEY,
    authorization: `Bearer ${backend.tokens.sign(asha.claims)}`,
    'content-type': 'application/json',
  };
  const refusals: unknown[] = [];
  const asks = async (procedure: string, parameters = {}) => {
    const options = { method: 'POST', headers, body: JSON.stringify(parameters) };
    const answer = await fetch(`${backend.address}/rest/v1/rpc/${procedure}`, options);
    // Only refusals are recorded; a request that was let in leaves no trace here.
    if (answer.status === 423) refusals.push((await answer.json()).code);
  };
  const answers = await backend.database.asOwner(async (query) => {
    await query('select pg_advisory_xact_lock(1)');
    // Ten of the 40 calls wait for the lock and the other 30 are refused, so from here on the
    // account has no place left.
    const coming = Promise.all(Array.from({ length: 40 }, () => asks('wait_long')));
    await expect.poll(() => refusals).toHaveLength(30);
    // Started while the account is full, but awaited only after the lock is released. It must
    // still end without an error.
    const credentials = asksFunction();
    await asks('send_message', asha.message(chat));
    // Passes although `asha` is at her limit, because requests are counted for each account.
    await bela.call('my_id');
    // Wrapped in an object so that the callback does not wait for calls that need its own lock to
    // go.
    return { coming, credentials };
  });
  await answers.coming;
  // The 30 refused calls and the one `send_message`. PostgREST turns an error code of PT and three
  // digits into that HTTP status, hence the 423 checked above.
  expect(refusals).toEqual(Array(31).fill('PT423'));
  expect(await answers.credentials).toMatchObject({ error: null });
  // The refused message was not stored, and once the waiting calls are done the account can write
  // again.
  expect(await bela.reads(chat)).toEqual([]);
  await asha.writes(chat);
});
