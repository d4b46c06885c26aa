/*
 * Follows events from the database through the functions to a local push service, which records
 * what it delivers. The tests act as signed-in people, then poll the record, because pushes are
 * sent in the background. Backend, service and settings are shared by the whole file, so a test
 * looks at its own phones, chats or channel. Where time matters, stored timestamps are moved into
 * the past and the scheduled job is run by hand.
 */
import { createHmac, randomUUID } from 'node:crypto';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { pushToken, startPushService } from '../../test/pushService.ts';
import { crowd, runJob, type Sender, senders } from '../tests/sender.fixture.ts';

const service = await startPushService();
const functionSettings: Record<string, string> = { PUSH_SERVICE_URL: service.address };
const backend = await ownBackend({ functionSettings });
afterAll(service.close);

/**
 * Runs as the owner of the database, for states that people cannot bring about themselves, such as
 * old timestamps.
 */
const sql = <Row>(text: string, ...values: unknown[]) =>
  backend.database.asOwner((query) => query<Row & object>(text, values));

/**
 * Registers a token for the owner's device and returns a function that lists the pushes delivered
 * to it so far. The list is read anew on each call, so the function can be handed to
 * `expect.poll`.
 */
async function phoneOf(owner: Sender, token = pushToken()) {
  await owner.client
    .from('push_tokens')
    .upsert({ device_id: owner.deviceId, token, platform: 'android' })
    .throwOnError();
  return () => service.delivered.filter(({ to }) => to === token).map(({ to, ...push }) => push);
}

/** Adds a phone for each person, with the token at the same index. */
const givePhones = (people: { id: string }[], tokens: string[]) =>
  sql(
    `with person as (select * from unnest($1::uuid[], $2::text[]) as person (id, token)),
     session as (insert into auth.sessions (id, user_id) select id, id from person),
     device as (
       insert into public.devices (id, user_id, identity_public_key)
       select id, id, repeat('k', 43) from person where set_config(
         'request.jwt.claims', json_build_object('session_id', id)::text, true) <> '')
     insert into public.push_tokens (device_id, token, platform)
     select id, token, 'android' from person`,
    people.map(({ id }) => id),
    tokens,
  );

const startChannel = (owner: Sender): Promise<string> =>
  owner.call('create_channel', {
    p_name: 'Weather',
    p_handle: randomUUID().slice(0, 8),
    p_description: null,
    p_visibility: 'public',
  });
const publish = (owner: Sender, p_channel_id: string) =>
  owner.call('publish_channel_post', { p_id: randomUUID(), p_channel_id, p_body: 'Rain' });

/**
 * Returns the id of the new call. Direct and group calls take the same arguments, so just the
 * procedure differs.
 */
const rings = (caller: Sender, chat: string, procedure = 'start_direct_call'): Promise<string> =>
  caller.call(procedure, {
    p_conversation_id: chat,
    p_call_type: 'video',
    p_device_id: caller.deviceId,
  });

test('a message is pushed without content to members who want pushes, with a name only if they chose that', async () => {
  const people = await senders(backend, 'asha', 'bela', 'chitra', 'muted', 'away');
  const [asha, bela, chitra, muted, away] = people;
  // The phones come in the order of `people`: `own` is the sender's, and `silent` holds those of
  // `muted` and `away`.
  const [own, belas, chitras, ...silent] = await Promise.all(people.map((one) => phoneOf(one)));
  const chat = await asha.startsGroup(bela, chitra, muted, away);
  await chitra.client
    .from('user_settings')
    .insert({ user_id: chitra.id, notification_previews: true })
    .throwOnError();
  // This row gives the chat a notification channel of its own on chitra's phone, so her push names
  // `chat_<id>` instead of `messages`.
  await chitra.client
    .from('push_chat_channels')
    .upsert({ device_id: chitra.deviceId, conversation_id: chat })
    .throwOnError();
  await muted.call('mute_conversation', { p_conversation_id: chat, p_until: 'infinity' });
  // Without a session, `away` counts as signed out and must get nothing, although the token was
  // registered.
  await sql('delete from auth.sessions where user_id = $1', away.id);

  // Only the text may cause a push. The exact lists below would show a second one if another type
  // did.
  for (const message_type of ['reaction', 'control', 'system', 'text'])
    await asha.writes(chat, { message_type });

  const data = { type: 'message', conversationId: chat };
  const push = { body: 'New message', priority: 'high', tag: chat, data };
  // All pushes for one message go out in the same batch, so once bela's has arrived, the other
  // phones can be checked without polling.
  await expect.poll(() => belas?.()).toEqual([{ ...push, title: 'Halu', channelId: 'messages' }]);
  expect(chitras?.()).toEqual([{ ...push, title: 'asha', channelId: `chat_${chat}` }]);
  expect([own, ...silent].flatMap((phone) => phone?.())).toEqual([]);
});

test('people get no pushes for messages from somebody whom they have blocked', async () => {
  const [stranger, bela, chitra] = await senders(backend, 'stranger', 'bela', 'chitra');
  const [belas, chitras] = [await phoneOf(bela), await phoneOf(chitra)];
  const group = await stranger.startsGroup(bela, chitra);
  await bela.client.from('blocks').insert({ blocked_user_id: stranger.id }).throwOnError();
  await stranger.writes(group);
  await expect.poll(chitras).toHaveLength(1);
  // Both phones would get the push at the same time.
  expect(belas()).toEqual([]);
  // Bela's single push now comes from chitra. It shows that her phone works and that the block
  // affects one sender, not the group.
  await chitra.writes(group);
  await expect.poll(belas).toHaveLength(1);
});

test('one sender can make a phone buzz at most ten times a minute, and pushes from others still arrive', async () => {
  const [stranger, bela, chitra] = await senders(backend, 'stranger', 'bela', 'chitra');
  const [belas, chitras] = [await phoneOf(bela), await phoneOf(chitra)];
  const chats = await Promise.all([
    stranger.startsChat(bela),
    stranger.startsGroup(bela),
    stranger.startsGroup(bela, chitra),
  ]);
  const [, , group] = chats;
  const flood = async () => {
    // Five rounds of three chats and one more message to the group make 16 messages. Bela is in
    // all the chats, so the limit cuts her pushes to 10. Chitra is just in the group and gets 5 +
    // 1 = 6.
    for (const chat of [...Array(5).fill(chats).flat(), group]) await stranger.writes(chat);
  };
  await flood();
  await expect.poll(chitras).toHaveLength(6);
  await expect.poll(belas).toHaveLength(10);
  // Chitra has a count of her own, so her message is the eleventh push on bela's phone.
  await chitra.writes(group);
  await expect.poll(belas).toHaveLength(11);

  // Makes one of the stranger's ten pushes to bela a minute old, which frees one place. Chitra has
  // had six, so her tenth entry is null and stays so.
  await sql(`update message_buzzes set latest[10] = now() - interval '1 minute'
    where sender_id = '${stranger.id}' and latest[10] is not null`);
  await flood();
  // The second flood has six messages for chitra, of which four fit: 6 + 4 = 10. Bela gets one
  // more: 11 + 1 = 12.
  await expect.poll(chitras).toHaveLength(10);
  await expect.poll(belas).toHaveLength(12);
});

test('every message is pushed in a direct chat that the receiver has taken part in, but not in a group', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const phone = await phoneOf(bela);
  const countIn = (chat: string) => phone().filter(({ tag }) => tag === chat).length;
  const chats = [await asha.startsGroup(bela), await asha.startsChat(bela)] as const;
  for (const chat of chats) {
    // Bela's own message brings her no push, but it makes her a participant. That lifts the limit
    // in the direct chat and not in the group.
    await bela.writes(chat);
    for (let count = 0; count < 12; count++) await asha.writes(chat);
  }
  // The twelve pushes of the direct chat arrive although the group has already used up the ten of
  // that minute.
  await expect.poll(() => chats.map(countIn)).toEqual([10, 12]);
});

test('a post is pushed to followers who have not muted its channel, with its name only if they chose that', async () => {
  const people = await senders(backend, 'asha', 'bela', 'chitra', 'muted', 'stranger');
  const [asha, bela, chitra, muted] = people;
  const phones = await Promise.all(people.map((one) => phoneOf(one)));
  const channelId = await startChannel(asha);
  for (const one of [bela, chitra, muted])
    await one.call('follow_channel', { p_channel_id: channelId });
  await chitra.client
    .from('user_settings')
    .insert({ user_id: chitra.id, notification_previews: true })
    .throwOnError();
  await muted.call('set_channel_muted', { p_channel_id: channelId, p_muted: true });

  await publish(asha, channelId);
  const data = { type: 'channel_post', channelId };
  const push = { body: 'New post', channelId: 'messages', tag: channelId, priority: 'high', data };
  // The empty lists belong to the author, to the follower who muted the channel, and to the
  // stranger, who does not follow it.
  await expect
    .poll(() => phones.map((phone) => phone()))
    .toEqual([[], [{ ...push, title: 'Halu' }], [{ ...push, title: 'Weather' }], [], []]);

  // The channel is deleted before all followers were notified.
  await sql(
    'insert into unfinished_post_pushes select id from channel_posts where channel_id = $1',
    channelId,
  );
  await asha.call('delete_channel', { p_channel_id: channelId });
  const [next] = await sql(
    'select take_post_pushes(id) as pushes from channel_posts where channel_id = $1',
    channelId,
  );
  // This would also fail without a row, so the post must still be there after the deletion while
  // no phones are returned for it.
  expect(next).toMatchObject({ pushes: { phones: [] } });
});

test('people cannot set a notification sound for somebody else’s device or chat', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  const conversation_id = await asha.startsChat(bela);
  // First the stranger's own device with a chat of others, then a device of somebody else.
  // Postgres reports 42501 when a row policy or a missing privilege forbids the write.
  for (const device_id of [stranger.deviceId, asha.deviceId]) {
    const table = stranger.client.from('push_chat_channels');
    expect((await table.upsert({ device_id, conversation_id })).error?.code).toBe('42501');
  }
});

test('a push service that does not respond delays no message, and the push is retried', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const phone = await phoneOf(bela);
  const chat = await asha.startsChat(bela);
  // The service takes one entry of `troubles` for a request and waits for its status code, so this
  // request hangs until the promise is resolved.
  const hanging = Promise.withResolvers<number>();
  service.troubles.push(hanging.promise);

  await asha.writes(chat);
  // An empty list means that the request has reached the service and is hanging there. Only then
  // does reading the message prove that it was not held up.
  await expect.poll(() => service.troubles).toEqual([]);
  expect(await bela.reads(chat)).toHaveLength(1);
  // A 429 makes the function pause and try again. The second attempt meets no trouble and delivers
  // the push.
  hanging.resolve(429);
  await expect.poll(phone).toHaveLength(1);
});

test('tokens that are dead, malformed or of another app do not stop other pushes, and dead ones are deleted', async () => {
  const [asha] = await senders(backend, 'asha');
  const members = await crowd(backend, 130);
  const [foreign, malformed, again] = [pushToken('foreign'), 'nonsense', pushToken('removed')];
  // The places matter below: 0 is foreign, 1 malformed, 2 dead at once, and 3 and 4 turn out to be
  // removed later. The other members get ordinary tokens, and 130 phones need more than one batch
  // of 100.
  const odd = [foreign, malformed, pushToken('dead'), pushToken('removed'), again];
  const tokens = members.map((_, place) => odd[place] ?? pushToken());
  await givePhones(members, tokens);
  const kept = async () => {
    const rows = await sql<{ token: string }>('select token from push_tokens');
    return odd.filter((odd) => rows.some(({ token }) => token === odd));
  };

  await asha.writes(await asha.startsGroup(...members));
  // The dead token is reported in the answer to the push itself and is deleted right away. The
  // removed ones still get a ticket, so they stay until the receipts are read.
  await expect.poll(kept).toEqual([foreign, malformed, odd[3], again]);
  const reached = service.delivered.map(({ to }) => to);
  // Results are stored after the last batch, so the deletion above shows that sending is finished.
  // Slicing at 3 leaves out the foreign, malformed and dead tokens.
  expect(reached).toEqual(expect.arrayContaining(tokens.slice(3)));

  // Makes the tickets old enough for the job to ask for their receipts.
  await sql(`update push_tickets set sent_at = now() - interval '16 minutes'`);
  // The other phones have not registered again since the push.
  await sql(
    `update push_tokens set updated_at = now() - interval '1 hour' where token <> $1`,
    again,
  );
  await runJob(backend, 'push receipts');
  // Both removed tokens are reported as dead, but `again` was registered after its push was sent,
  // so it belongs to a working app and is kept.
  await expect.poll(kept).toEqual([foreign, malformed, again]);
});

test('a wrong Firebase key is logged once per batch, from tickets and from receipts', async () => {
  const people = await senders(backend, 'asha', 'bela', 'chitra', 'devi', 'esha');
  const [asha, ...others] = people;
  // A refused push fails in its ticket, and an unsent one gets a ticket and fails in its receipt.
  // Two phones of each kind show that equal errors are logged together.
  const fates = ['refused', 'refused', 'unsent', 'unsent'];
  await Promise.all(others.map((one, place) => phoneOf(one, pushToken(fates[place]))));
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => warn.mockRestore());
  const warnings = () => warn.mock.calls.map((words) => words.join(' '));
  const warning = '[Push] delivery failed: InvalidCredentials';

  await asha.writes(await asha.startsGroup(...others));
  await expect.poll(warnings).toEqual([warning]);
  // The warning is logged before the tickets are stored. Without this wait, the update below could
  // run too early and miss them.
  await expect
    .poll(() => sql(`select from push_tickets where token like '%[unsent-%'`))
    .toHaveLength(2);
  await sql(`update push_tickets set sent_at = now() - interval '16 minutes'`);
  await runJob(backend, 'push receipts');
  await expect.poll(warnings).toEqual([warning, warning]);
});

test('a call is pushed once, as data, and another push ends the ringing after an answer or a block', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const phone = await phoneOf(bela);
  const callId = await rings(asha, await asha.startsChat(bela));
  const asks = async ({ client }: Sender, body: object) =>
    (await client.functions.invoke('send-push', { body })).response?.status;

  // Starting the call already makes the database ask for the push. The caller's own request is
  // accepted too, but the phone still gets one, because the pushes of a call are claimed once.
  expect(await asks(asha, { type: 'call', call_id: callId })).toBe(204);
  // The receiver may not ask for the pushes of a call, and `call_over` is reserved for the
  // database, even when the caller asks.
  expect(await asks(bela, { type: 'call', call_id: callId })).toBe(403);
  expect(await asks(asha, { type: 'call_over', call_id: callId })).toBe(403);
  await expect.poll(phone).toHaveLength(1);
  await bela.call('answer_call', { p_call_id: callId, p_device_id: bela.deviceId });

  const silent = { contentAvailable: true, priority: 'high' };
  // Only the first push has a `ttl`, since a late ring is useless, while the end of the ringing
  // must reach the phone even later.
  await expect.poll(phone).toEqual([
    { ...silent, ttl: 45, data: { type: 'call', callId, callType: 'video' } },
    { ...silent, data: { type: 'call_over', callId } },
  ]);

  await rings(asha, await asha.startsChat(bela));
  await expect.poll(phone).toHaveLength(3);
  await bela.client.from('blocks').insert({ blocked_user_id: asha.id }).throwOnError();
  // Index 3 is the fourth push, after two for the first call and the ring of the second.
  await expect.poll(() => phone()[3]?.data.type).toBe('call_over');
});

test('a group call stops ringing for people who join it, and for the others after a minute', async () => {
  const [asha, bela, chitra] = await senders(backend, 'asha', 'bela', 'chitra');
  const phones = [await phoneOf(bela), await phoneOf(chitra)];
  const got = () => phones.map((phone) => phone().map(({ data }) => data.type));
  const p_call_id = await rings(asha, await asha.startsGroup(bela, chitra), 'start_group_call');
  await expect.poll(got).toEqual([['call'], ['call']]);

  await bela.call('join_group_call', { p_call_id, p_device_id: bela.deviceId });
  await expect.poll(got).toEqual([['call', 'call_over'], ['call']]);
  // The memberships are moved back together with the call, so that they remain older than it.
  await sql(`update conversation_members set joined_at = joined_at - interval '61 s'`);
  await sql(
    `update call_sessions set created_at = now() - interval '61 s' where id = $1`,
    p_call_id,
  );
  await runJob(backend, 'lost calls');
  await expect.poll(() => got()[1]).toEqual(['call', 'call_over']);
});

test('phones that were rung are notified when the call is over, also after muting or leaving the group', async () => {
  const people = await senders(backend, 'asha', 'mutes', 'leaves', 'muted');
  const [asha, mutes, leaves, muted] = people;
  const phones = await Promise.all([mutes, leaves, muted].map((one) => phoneOf(one)));
  const got = () => phones.map((phone) => phone().map(({ data }) => data.type));
  const group = await asha.startsGroup(mutes, leaves, muted);
  const mute = { p_conversation_id: group, p_until: 'infinity' };
  await muted.call('mute_conversation', mute);
  // The phone that was muted beforehand is not rung, so it must not be told about the end either.
  const p_call_id = await rings(asha, group, 'start_group_call');
  await expect.poll(got).toEqual([['call'], ['call'], []]);

  await mutes.call('mute_conversation', mute);
  await leaves.call('leave_group', { p_conversation_id: group });
  // Ends the ringing for everybody. By now one phone is muted and another has left, yet each gets
  // exactly one `call_over`, because it was rung.
  await sql(`update call_sessions set rings = false where id = $1`, p_call_id);
  await expect.poll(got).toEqual([['call', 'call_over'], ['call', 'call_over'], []]);
});

test('only people who are signed in get relay credentials, for one to two days, and only if a secret is set', async () => {
  const [asha] = await senders(backend, 'asha');
  const asks = () => asha.client.functions.invoke('turn-credentials', { body: {} });
  // Must run before the secret is set below, because the settings are shared and are not reset.
  expect((await asks()).data.iceServers).toEqual([]);

  Object.assign(functionSettings, {
    TURN_SECRET: 'shared',
    TURN_URLS: 'turn:a.test, turns:b.test',
  });
  const [{ urls, username, credential }] = (await asks()).data.iceServers;
  expect(urls).toEqual(['turn:a.test', 'turns:b.test']);
  // The username begins with the expiry time in seconds, and `parseInt` ignores what follows. It
  // falls on the midnight that ends the next UTC day: asked at day 100.3, the credentials expire
  // at day 102, after 1.7 days.
  const days = Number.parseInt(username, 10) / 86_400;
  expect(days).toBe(Math.floor(Date.now() / 86_400_000) + 2);
  expect(credential).toBe(createHmac('sha1', 'shared').update(username).digest('base64'));
  const stranger = await backend.signedOut.functions.invoke('turn-credentials', { body: {} });
  expect(stranger.response?.status).toBe(401);
});

// The last test, because one run of 'push receipts' asks about 1000 tickets at most.
test('a post reaches each phone of a large channel once, even if a function stops on the way', async () => {
  const [asha] = await senders(backend, 'asha');
  const channelId = await startChannel(asha);
  const followers = await crowd(backend, 2100);
  const tokens = followers.map(() => pushToken());
  await givePhones(followers, tokens);
  await sql(
    'insert into public.channel_followers select $1, unnest($2::uuid[])',
    channelId,
    followers.map(({ id }) => id),
  );
  const reached = () =>
    service.delivered.filter(({ tag }) => tag === channelId).map(({ to }) => to);
  const hanging = Promise.withResolvers<number>();
  service.troubles.push(hanging.promise);

  await publish(asha, channelId);
  // The first run has now taken 1000 followers and hangs in its first batch, so none of them has
  // been reached.
  await expect.poll(() => service.troubles).toEqual([]);
  // After three minutes without progress, the job takes the run for stopped and starts another.
  await sql(`update unfinished_post_pushes set continued_at = now() - interval '3 minutes'`);
  await runJob(backend, 'unfinished post pushes');
  // The new run skips the 1000 that were already taken and reaches the rest: 2100 - 1000 = 1100.
  await expect.poll(reached).toHaveLength(1100);
  // The first run was merely slow. It tries again and delivers its own 1000, which completes the
  // 2100.
  hanging.resolve(429);
  await expect.poll(reached).toHaveLength(2100);
  // Comparing sorted lists of equal length rules out both a phone left out and a phone reached
  // twice.
  expect(reached().sort()).toEqual(tokens.sort());
});
