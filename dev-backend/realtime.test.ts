/*
 * Checks live messages end to end, with real clients, websockets and row level security in
 * Postgres. The tests share one backend and its database, and keep apart by using rooms or topics
 * of their own. Most of them seat people in a room, act through a client, raw websocket or SQL,
 * and then poll what each seat has heard and which states it went through. Where something must
 * not arrive, a later message that does arrive usually marks the moment to look. Some tests start
 * a second service with tighter limits or shorter times on the same database.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import {
  createClient,
  type RealtimeChannel,
  type RealtimeChannelOptions,
  type SupabaseClient,
} from '@supabase/supabase-js';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { type Caller, ownBackend } from '../test/backend';
import { createRealtime, type RealtimeOptions } from './realtime';
import { PUBLIC_KEY } from './tokens';

const backend = await ownBackend();
const sql = (text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query(text, values));

// Members receive messages in a room, and only speakers send there. Everybody sees who is online,
// but can only set their own presence.
beforeAll(() =>
  sql(`
    create table public.members (room text, user_id uuid, speaks boolean);
    grant select on public.members to authenticated;
    create policy "members hear" on realtime.messages for select to authenticated
      using (exists (select from public.members
        where room = (select realtime.topic()) and user_id = (select auth.uid())));
    create policy "speakers send" on realtime.messages for insert to authenticated
      with check (exists (select from public.members
        where room = (select realtime.topic()) and user_id = (select auth.uid()) and speaks));
    create policy "everybody sees" on realtime.messages for select to authenticated
      using ((select realtime.topic()) like 'presence:%');
    create policy "their own presence" on realtime.messages for insert to authenticated
      with check (extension = 'presence'
        and (select realtime.topic()) = 'presence:' || (select auth.uid()));
  `),
);

/**
 * Numbers the rooms, so that members and messages of one test never match the topic of another.
 */
let rooms = 0;

/** Creates a room with a member who speaks, a member who only listens, and a stranger. */
async function newRoom() {
  const room = `room:${++rooms}`;
  const [speaker, listener, stranger] = await Promise.all([
    backend.signedIn('asha'),
    backend.signedIn('bela'),
    backend.signedIn('chandra'),
  ]);
  const members = [room, speaker.id, listener.id];
  // `$1` is the room in both rows. The stranger gets no row, and therefore no rights.
  await sql('insert into public.members values ($1, $2, true), ($1, $3, false)', members);
  return { room, speaker, listener, stranger };
}

/**
 * What one client experiences on one topic. Callbacks fill both arrays in order of arrival while
 * the test polls them.
 */
interface Seat {
  channel: RealtimeChannel;
  /** Each state with its reason, the latest last. */
  states: string[];
  /**
   * Broadcast payloads and the text of system messages, mixed. With presence, also entries such as
   * `left: online`.
   */
  heard: unknown[];
}

/** Joins a room and waits for the response. */
async function join(
  client: SupabaseClient,
  room: string,
  config: RealtimeChannelOptions['config'] = {},
): Promise<Seat> {
  // Without an argument, the client fetches its current token, so that the join already carries
  // it.
  await client.realtime.setAuth();
  const channel = client.channel(room, { config: { private: true, ...config } });
  const seat: Seat = { channel, states: [], heard: [] };
  // The handlers are attached before subscribing, so nothing that follows the join is missed.
  channel.on('broadcast', { event: '*' }, ({ payload }) => seat.heard.push(payload));
  channel.on('system', {}, ({ message }) => seat.heard.push(message));
  if (config.presence)
    channel.on<{ status: string }>('presence', { event: 'leave' }, ({ leftPresences }) =>
      seat.heard.push(...leftPresences.map(({ status }) => `left: ${status}`)),
    );
  channel.subscribe((state, error) =>
    seat.states.push(error ? `${state}: ${error.message}` : state),
  );
  // Any first state ends the wait, also a refusal, so the caller has to check `states` itself.
  await expect.poll(() => seat.states).not.toEqual([]);
  return seat;
}

/**
 * Mutes one console method until the test ends. The returned spy can still count the calls.
 */
function silence(kind: 'warn' | 'error') {
  const log = vi.spyOn(console, kind).mockReturnValue();
  onTestFinished(() => log.mockRestore());
  return log;
}

/**
 * The result tells whether the service accepted the message only if the seat joined with `ack:
 * true`. Otherwise the client reports 'ok' without waiting for an answer.
 */
const say = ({ channel }: Seat, payload: unknown) =>
  channel.send({ type: 'broadcast', event: 'said', payload });

test('only members can join a topic, and only private topics can be joined', async () => {
  const { room, listener, stranger } = await newRoom();
  expect((await join(listener, room)).states).toEqual(['SUBSCRIBED']);
  const refused = `CHANNEL_ERROR: Unauthorized: You do not have permissions to read from this Channel topic: ${room}`;
  expect((await join(stranger, room)).states).toEqual([refused]);
  expect((await join(backend.signedOut, room)).states).toEqual([refused]);
  // Another topic name gives a new channel, since this client has already joined the room itself.
  expect((await join(listener, `${room}0`, { private: false })).states).toEqual([
    'CHANNEL_ERROR: Only private channels are open here.',
  ]);
});

test('a broadcast reaches other members, and is refused without the right to send', async () => {
  const { room, speaker, listener } = await newRoom();
  const asha = await join(speaker, room, { broadcast: { ack: true } });
  // Bela would hear her own broadcasts, so her exact list below also shows that the refused 'psst'
  // went to nobody, not even back to her.
  const bela = await join(listener, room, { broadcast: { ack: true, self: true } });

  expect(await say(bela, 'psst')).toBe('error');
  expect(await say(asha, { words: 'hello', time: 1.5 })).toBe('ok');
  await expect.poll(() => bela.heard).toEqual([{ words: 'hello', time: 1.5 }]);
  // Asha joined without `self`, so her own message does not come back. This is checked once Bela
  // has it, when an echo would have been sent as well.
  expect(asha.heard).toEqual([]);
});

test('clients of both protocol versions reach each other, and bytes stay bytes', async () => {
  const { room, speaker, listener } = await newRoom();
  // The same person as Asha, on a second device that speaks the older protocol.
  const older = createClient(backend.address, PUBLIC_KEY, {
    accessToken: async () => tokenOf(speaker),
    realtime: { vsn: '1.0.0' },
  });
  onTestFinished(async () => void (await older.realtime.disconnect()));
  const [asha, phone, bela] = [
    await join(speaker, room),
    await join(older, room),
    await join(listener, room),
  ];
  // 255 never occurs in valid UTF-8, so these bytes would not survive being treated as text.
  const bytes = Uint8Array.of(0, 1, 255).buffer;
  await say(phone, 'from the older one');
  await expect.poll(() => bela.heard).toEqual(['from the older one']);
  await say(asha, 'to both');
  await expect.poll(() => phone.heard).toEqual(['to both']);
  await say(asha, bytes);
  await expect.poll(() => bela.heard).toEqual(['from the older one', 'to both', bytes]);
});

test('a client that has not joined can send by HTTP, with the same rights', async () => {
  const { room, speaker, listener, stranger } = await newRoom();
  const bela = await join(listener, room);
  silence('warn'); // The client warns that it prefers another method, which older services lack.
  // The channel is never subscribed, which makes the client send by HTTP. The message carries the
  // private flag, without which the service refuses it.
  const send = (client: SupabaseClient) =>
    client
      .channel(room, { config: { private: true } })
      .send({ type: 'broadcast', event: 'said', payload: { from: 'outside' } });
  expect(await send(stranger)).toBe('error');
  expect(await send(speaker)).toBe('ok');
  await expect.poll(() => bela.heard).toEqual([{ from: 'outside' }]);
});

/** Starts a second realtime service on the same database. */
async function anotherService(options: Partial<RealtimeOptions>) {
  // Takes the database and tokens of the shared backend, so people signed in there are accepted
  // here, and broadcasts from SQL reach both services.
  const realtime = await createRealtime({ ...backend, ...options });
  const server = createServer().on('upgrade', realtime.upgrade).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(async () => {
    // Terminates the websockets first, because closing the HTTP server leaves upgraded connections
    // open.
    await realtime.close();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/**
 * Gives a person a client at a service of their own, with a token for the same user id.
 */
const atServiceOf = async (person: Caller, delivery: RealtimeOptions['delivery']) =>
  createClient(await anotherService({ delivery }), PUBLIC_KEY, {
    accessToken: async () => tokenOf(person),
  });

/**
 * The cast is needed because `jsonb_build_object` accepts any type, which leaves Postgres unable
 * to infer that of the parameter.
 */
const sendFromSql = `select realtime.send(jsonb_build_object('id', $1::int), 'said', $2)`;
/**
 * The payloads that `sendFromSql` produces: `ids(3, 1)` is `[{ id: 3 }, { id: 1 }]`.
 */
const ids = (...numbers: number[]) => numbers.map((id) => ({ id }));

test('a broadcast from SQL arrives once its transaction is committed', async () => {
  const { room, speaker } = await newRoom();
  const asha = await join(speaker, room);
  // The transaction stays open until this callback returns. Message 3 is sent outside it and
  // arrives alone, and then 1 and 2 follow in the order of their insertion.
  await backend.database.asOwner(async (query) => {
    await query(sendFromSql, [1, room]);
    await query(sendFromSql, [2, room]);
    // Inserted later, but committed earlier.
    await sql(sendFromSql, [3, room]);
    await expect.poll(() => asha.heard).toEqual(ids(3));
  });
  await expect.poll(() => asha.heard).toEqual(ids(3, 1, 2));

  // The error rolls the transaction back. Message 5 is the marker: once it is heard directly after
  // 2, message 4 has not been delivered before it.
  const failing = backend.database.asOwner(async (query) => {
    await query(sendFromSql, [4, room]);
    throw new Error('undone');
  });
  await expect(failing).rejects.toThrow('undone');
  await sql(sendFromSql, [5, room]);
  await expect.poll(() => asha.heard).toEqual(ids(3, 1, 2, 5));
});

test('SQL broadcasts are lost silently while the service has no database connection', async () => {
  const { room, speaker } = await newRoom();
  const asha = await join(speaker, room);
  // Finds the service's listening connection by its last statement. The pattern has to match from
  // the start, so this query, which begins with `select`, does not find itself.
  const listening = `from pg_stat_activity
    where datname = current_database() and query like 'listen "realtime_messages"'`;
  await sql(`select pg_terminate_backend(pid) ${listening}`);
  // The service reconnects by itself, so the gap without a listener may be short. The small
  // interval helps to catch it.
  await expect.poll(() => sql(`select pid ${listening}`), { interval: 5 }).toEqual([]);
  await sql(sendFromSql, [0, room]);
  let sent = 0;
  // Sends another numbered message on each poll until one gets through. If 1 to 3 are lost and 4
  // arrives, `heard` starts with 4.
  const isBack = async () => {
    await sql(sendFromSql, [++sent, room]);
    return asha.heard.length > 0;
  };
  await expect.poll(isBack).toBe(true);
  expect(asha.heard).not.toContainEqual({ id: 0 });
  // A message may still be on its way when the poll succeeds, so this waits for the last one sent.
  await expect.poll(() => asha.heard.at(-1)).toEqual({ id: sent });
  // The loss is silent: the client's own connection and its topic were not affected.
  expect(asha.states).toEqual(['SUBSCRIBED']);
});

test('SQL broadcasts right after the first join are lost until the service is ready', async () => {
  const { room, speaker } = await newRoom();
  // The join is answered before the service has connected to the database, so Asha is already
  // subscribed when message 1 is sent. Because of `replication_ready`, a system message later
  // tells her that SQL broadcasts arrive from now on.
  const asha = await join(await atServiceOf(speaker, { connectMs: 300 }), room, {
    broadcast: { replication_ready: true },
  });
  await sql(sendFromSql, [1, room]);
  const ready = 'Replication connection established';
  await expect.poll(() => asha.heard).toEqual([ready]);
  await sql(sendFromSql, [2, room]);
  await expect.poll(() => asha.heard).toEqual([ready, ...ids(2)]);
});

test('over the rate limit, broadcasts are dropped and topics stay joined', async () => {
  const { room, speaker, listener } = await newRoom();
  // Bela uses the other service, which has no limit.
  const bela = await join(listener, room);
  const asha = await join(await atServiceOf(speaker, { eventsPerSecond: 1, connectMs: 0 }), room);
  // One event per second is counted as 60 in a minute. These 58 use up the budget although nobody
  // has joined their topic, so messages 1 and 2 make 60 and message 3 is one too many.
  await sql(`select realtime.send('{}', 'said', 'elsewhere') from generate_series(1, 58)`);
  for (const id of [1, 2, 3]) await sql(sendFromSql, [id, room]);
  // Bela hearing message 3 shows that it was sent, so only the limit can keep it from Asha.
  await expect.poll(() => bela.heard).toEqual(ids(1, 2, 3));
  await expect.poll(() => asha.heard).toEqual(ids(1, 2));
  expect(asha.states).toEqual(['SUBSCRIBED']);
});

test('presence is shown to all, can be changed and removed, and ends when offline', async () => {
  const { speaker, listener } = await newRoom();
  // The policies let everybody who is signed in see this topic, but only the speaker be present on
  // it.
  const topic = `presence:${speaker.id}`;
  const asha = await join(speaker, topic, { presence: { key: 'phone' }, broadcast: { ack: true } });
  const bela = await join(listener, topic, { presence: {} });
  // Reduces the presence state to keys with their statuses, such as `[['phone', 'online']]`.
  const seen = ({ channel }: Seat) =>
    Object.entries(channel.presenceState<{ status: string }>()).map(([key, presences]) => [
      key,
      ...presences.map(({ status }) => status),
    ]);

  // Presence messages are answered even without `ack`, so Bela's refusal is a real answer.
  expect(await bela.channel.track({ status: 'forged' })).toBe('error');
  expect(await asha.channel.track({ status: 'online' })).toBe('ok');
  await expect.poll(() => seen(bela)).toEqual([['phone', 'online']]);
  expect(seen(asha)).toEqual(seen(bela));
  // The right to be present does not include the right to send broadcasts.
  expect(await say(asha, 'hello')).toBe('error');

  await asha.channel.track({ status: 'idle' });
  // Others see a change as the old presence leaving and the new one joining, so the old status is
  // reported here.
  await expect.poll(() => bela.heard).toEqual(['left: online']);
  await listener.removeChannel(bela.channel);
  // Joining anew shows that a late client is told the current presence, not only later changes.
  const later = await join(listener, topic, { presence: {} });
  await expect.poll(() => seen(later)).toEqual([['phone', 'idle']]);

  // Untracking counts as a change, too. With online, idle, this one and back, Asha makes four,
  // within the five allowed in 30 seconds.
  await asha.channel.untrack();
  await expect.poll(() => seen(later)).toEqual([]);
  await asha.channel.track({ status: 'back' });
  await expect.poll(() => seen(later)).toEqual([['phone', 'back']]);
  // Nothing is untracked here: the service removes the presence when the connection ends.
  await speaker.realtime.disconnect();
  await expect.poll(() => seen(later)).toEqual([]);
});

test('a client that changes its presence too often is removed from the topic', async () => {
  const asha = await backend.signedIn('asha');
  const { channel, states } = await join(asha, `presence:${asha.id}`, { presence: {} });
  // Five changes within 30 seconds are allowed. The sixth closes the topic, so its result is not
  // checked.
  for (let n = 1; n <= 5; n++) expect(await channel.track({ n })).toBe('ok');
  await channel.track({ n: 6 });
  await expect.poll(() => states).toEqual(['SUBSCRIBED', 'CLOSED']);
});

test('over the presence limit, showing presence or joining with it closes the topic', async () => {
  const { speaker, listener } = await newRoom();
  const presence = { presence: {} };
  // 4 / 60 per second allows four presence messages in a minute. The two joins use one each, and
  // the first `track` uses two because two clients watch the topic. That makes four, so the second
  // `track` exceeds the limit.
  const service = await anotherService({ delivery: { connectMs: 0, presencesPerSecond: 4 / 60 } });
  const [asha, bela] = [speaker, listener].map((person) =>
    createClient(service, PUBLIC_KEY, { accessToken: async () => tokenOf(person) }),
  ) as [SupabaseClient, SupabaseClient];
  const topic = `presence:${speaker.id}`;
  const [shown, watching] = [await join(asha, topic, presence), await join(bela, topic, presence)];
  expect(await shown.channel.track({})).toBe('ok');
  await shown.channel.track({});
  await expect.poll(() => shown.states).toEqual(['SUBSCRIBED', 'CLOSED']);
  expect(shown.heard).toContain('Too many presence messages per second');
  // Only the topic of the client that went over the limit is closed, not that of others watching.
  expect(watching.states).toEqual(['SUBSCRIBED']);

  // The budget is still used up, so even the one message for a join with presence is too much. A
  // join without presence is not counted.
  const [late, without] = [await join(asha, topic, presence), await join(asha, 'presence:x')];
  await expect.poll(() => late.states).toEqual(['SUBSCRIBED', 'CLOSED']);
  expect(without.states).toEqual(['SUBSCRIBED']);
});

/**
 * `exp` is in seconds, unlike `Date.now()`. A fraction works as well: 0.5 expires half a second
 * from now. As a constant, this is usable above only inside callbacks that run after the module
 * has loaded.
 */
const tokenOf = ({ id }: Caller, seconds = 3600) =>
  backend.tokens.sign({ sub: id, role: 'authenticated', exp: Date.now() / 1000 + seconds });

// Each case holds the end of the title, a part of the expected reason, and the action that ends
// the membership.
test.for<[string, string, (person: Caller, room: string) => unknown]>([
  ['signs out', 'Unauthorized', (person) => person.realtime.setAuth(PUBLIC_KEY)],
  ['lets the token expire', 'expired', (person) => person.realtime.setAuth(tokenOf(person, 0.5))],
  [
    'has left the room',
    'Unauthorized',
    async (person, room) => {
      // Deleting the row does not affect the open topic by itself, because rights are kept from
      // the last token check. The new token makes the service read them again.
      await sql('delete from public.members where room = $1 and user_id = $2', [room, person.id]);
      await person.realtime.setAuth(tokenOf(person));
    },
  ],
])('a member who %s receives nothing more', async ([, reason, end]) => {
  const { room, speaker, listener } = await newRoom();
  const [asha, bela] = [await join(speaker, room), await join(listener, room)];
  await end(listener, room);
  await expect.poll(() => bela.states).toEqual(['SUBSCRIBED', 'CLOSED']);
  expect(bela.heard).toEqual([expect.stringContaining(reason)]);
  await say(asha, 'between us');
  await sql(sendFromSql, [1, room]);
  // Asha does not hear her own broadcast, only the one from SQL. When it has arrived, Bela must
  // still have nothing but the reason.
  await expect.poll(() => asha.heard).toEqual(ids(1));
  expect(bela.heard).toHaveLength(1);
});

/**
 * Opens a websocket without the client library, so that a test can send any frame, stop reading or
 * leave pings unanswered.
 */
async function openLine(address = backend.address, options = {}) {
  const url = `${address.replace('http', 'ws')}/realtime/v1/websocket?vsn=2.0.0&apikey=`;
  const line = new WebSocket(url + PUBLIC_KEY, options);
  onTestFinished(() => line.terminate());
  await once(line, 'open');
  return line;
}

test('invalid and hostile messages do not disturb other clients', async () => {
  const { room, speaker, listener } = await newRoom();
  const [asha, bela] = [await join(speaker, room), await join(listener, room)];
  const line = await openLine();
  // Frames of version 2.0.0 are arrays of join reference, reference, topic, event and payload.
  const write = (event: string, payload: unknown) =>
    JSON.stringify(['1', '1', `realtime:${room}`, event, payload]);
  const [config, access_token] = [{ private: true }, tokenOf(speaker)];
  // Valid JSON, but 6,000 arrays deep, to strain code that walks or encodes it recursively.
  const nested = `${'['.repeat(6000)}${']'.repeat(6000)}`;
  for (const message of [
    ...Array.from({ length: 200 }, (_, length) => randomBytes(length)),
    ...Array.from({ length: 200 }, (_, length) => Buffer.from([3, ...randomBytes(length)])),
    '',
    'null',
    '[]',
    '{"topic":"phoenix"}',
    '['.repeat(100_000),
    write('broadcast', { event: 'said', payload: 'not joined' }),
    write('phx_join', null),
    write('phx_join', { config, access_token: 'a.b.c' }),
    write('phx_join', { config, access_token }),
    write('broadcast', { payload: 'without an event' }),
    write('broadcast', { event: 'said', payload: 'nested' }).replace('"nested"', nested),
    write('presence', { event: 'track', payload: { long: 'x'.repeat(5000) } }),
    write('unheard of', {}),
  ])
    line.send(message);
  // The service handles the messages of a connection one after the other, so the answer to this
  // heartbeat proves that it got through all the others and kept the connection open.
  line.send(JSON.stringify([null, 'last', 'phoenix', 'heartbeat', {}]));
  await new Promise<void>((resolve) =>
    line.on('message', (answer) => JSON.parse(String(answer))[1] === 'last' && resolve()),
  );
  // Above the limit of 1,048,576 bytes for a frame, so the connection is closed with 1009, the
  // code for a message that is too big.
  line.send(Buffer.alloc(2_000_000));
  expect((await once(line, 'close'))[0]).toBe(1009);

  // The deeply nested payload now comes from the database. It costs one logged error, and the
  // messages after it are still delivered.
  const log = silence('error');
  await sql(`select realtime.send(jsonb_build_object('nested', $1::jsonb), 'said', $2)`, [
    nested,
    room,
  ]);
  await say(asha, 'still here');
  await sql(sendFromSql, [1, room]);
  // The exact list also shows that nothing from the raw line has reached Bela.
  await expect.poll(() => bela.heard).toEqual(['still here', ...ids(1)]);
  expect(log).toHaveBeenCalledOnce();
});

test('a client that does not read is disconnected before it fills the memory', async () => {
  const { room, speaker } = await newRoom();
  const line = await openLine();
  const payload = { config: { private: true }, access_token: tokenOf(speaker) };
  line.send(JSON.stringify(['1', '1', `realtime:${room}`, 'phx_join', payload]));
  await once(line, 'message');
  // Asha joins after the raw client, so everything that she receives was sent to that client, too.
  const { heard } = await join(speaker, room);
  // From here on nothing is read, so what the service sends piles up in its memory.
  line.pause();
  // 40 messages of about 1 MB are well above the 16 MiB that may wait unread, which leaves room
  // for what the operating system buffers.
  for (let sent = 1; sent <= 40; sent++) {
    await sql(
      `select realtime.send(jsonb_build_object('long', repeat('x', 1000000)), 'said', $1)`,
      [room],
    );
    // Waiting for each message ensures that the service has handled it before the next is sent.
    await expect.poll(() => heard.length, { interval: 5 }).toBe(sent);
  }
  // The client has to read again to notice the end. 1006 means that the connection ended without a
  // closing handshake.
  line.resume();
  expect((await once(line, 'close'))[0]).toBe(1006);
});

test('a connection that does not answer pings is closed', async () => {
  // The first round sends a ping, and the next one, 500 ms later, ends connections that have not
  // answered it.
  const address = await anotherService({ pingEveryMs: 500 });
  const [living, dead] = [await openLine(address), await openLine(address, { autoPong: false })];
  await once(dead, 'close');
  expect(living.readyState).toBe(WebSocket.OPEN);
});

test('broadcasts are deleted after three days', async () => {
  const insert = `insert into realtime.messages (topic, extension, inserted_at)
    values ('older', 'broadcast', now() - $1::interval), ('newer', 'broadcast', now())`;
  await sql(insert, ['3 days 1 minute']);
  const realtime = await createRealtime(backend);
  // `close` can be passed on its own because it does not use `this`.
  onTestFinished(realtime.close);
  const kept = `select topic from realtime.messages where topic in ('older', 'newer')`;
  await expect.poll(() => sql(kept)).toEqual([{ topic: 'newer' }]);
});

test('the right to see presence is not enough to join a topic', async () => {
  // This policy stays in the shared database, but its topic 'lobby' is used by no other test.
  await sql(`create policy "seen only" on realtime.messages for select to authenticated
    using (extension = 'presence' and (select realtime.topic()) = 'lobby')`);
  const { states } = await join(await backend.signedIn('asha'), 'lobby', { presence: {} });
  expect(states).toEqual([expect.stringContaining('Unauthorized')]);
});
