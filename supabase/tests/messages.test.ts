/*
 * Checks what the database lets people do with messages: sending, loading, deleting, expiry,
 * receipts and live events. The tests share one backend, so each makes its own people and chats
 * through `senders`. People act through their own clients, while `sql` works as the owner to
 * prepare or inspect rows. Live events arrive some time after the action that causes them, so the
 * lists filled by `hears` are polled until they match.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { crowd, type Heard, rightsOn, runJob, type Sender, senders } from './sender.fixture.ts';

const backend = await ownBackend();
/**
 * Runs as the owner, for states that the tests do not reach through a client, such as a message
 * that is already two days old.
 */
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

test('only members can write, as themselves and from a device that is not logged out', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  const chat = await asha.startsChat(bela);
  const { id } = await asha.writes(chat);
  expect(await bela.reads(chat)).toEqual(['sealed']);
  expect(await stranger.reads(chat)).toEqual([]);

  // Returns the error code instead of throwing, so a message that is accepted gives undefined.
  const send = async (who: Sender, fields: object) => {
    const { error } = await who.client.rpc('send_message', who.message(chat, fields));
    return error?.code;
  };
  // 23505 is PostgreSQL's code for a duplicate key, here a message id that is already taken. The
  // 42501 below means that permission is denied: to somebody outside the chat, for another
  // person's device, and for no device at all.
  expect(await send(asha, { id })).toBe('23505');
  expect(await send(stranger, {})).toBe('42501');
  expect(await send(bela, { sender_device_id: asha.deviceId })).toBe('42501');
  expect(await send(bela, { sender_device_id: null })).toBe('42501');
  await expect(
    stranger.call('get_conversation_devices', { p_conversation_id: chat }),
  ).rejects.toThrow('You are not a member');

  // Bela stays a member, so what follows depends on her device alone: she can neither send nor
  // read, and others no longer get her key to encrypt for.
  await bela.client
    .from('devices')
    .update({ revoked_at: new Date().toISOString() })
    .eq('id', bela.deviceId);
  expect(await send(bela, {})).toBe('42501');
  await expect(bela.reads(chat)).rejects.toThrow('Not signed in');
  const devices = await asha.call('get_conversation_devices', { p_conversation_id: chat });
  expect(devices).toEqual([
    { device_id: asha.deviceId, user_id: asha.id, identity_public_key: 'k'.repeat(43) },
  ]);
});

test('messages cannot be inserted directly, which could block a chat or set its timer without a notice', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const { id } = await asha.writes(chat);
  const messages = asha.client.from('messages');
  // Has the id of an existing message, so that the upsert below would have nothing to insert. It
  // must still be refused for lack of permission, not pass silently as a duplicate.
  const row = {
    id,
    conversation_id: chat,
    sender_device_id: asha.deviceId,
    sender_user_id: asha.id,
    ciphertext: 'sealed',
    message_type: 'system',
    timer_seconds: 60,
  };
  // PostgREST inserts and selects in one transaction, so a deeply nested answer would keep the
  // insert open for as long as it takes to build. The insert has to be refused before that.
  const tree = 'id, conversations(id, messages(id, conversations(id, messages(id))))';
  const holding = await messages.insert({ ...row, id: randomUUID() }).select(tree);
  expect(holding.error?.code).toBe('42501');
  expect((await messages.upsert(row, { ignoreDuplicates: true })).error?.code).toBe('42501');
  await expect(
    asha.writes(chat, { id, message_type: 'system', timer_seconds: 60 }),
  ).rejects.toThrow('duplicate key');
  // The rejected message carried a timer of 60 seconds. The chat must still have 0, so a duplicate
  // leaves no trace in the settings.
  const timer = 'select timer_seconds from public.conversations where id = $1';
  expect(await sql(timer, [chat])).toEqual([{ timer_seconds: 0 }]);
});

test('a message can be encrypted for all devices of a large group, and has at most a megabyte', async () => {
  const [asha] = await senders(backend, 'asha');
  const people = await crowd(backend, 255);
  const group = await asha.startsGroup(...people);
  // Pads the numbers 1 to 4 with k to 43 characters, the length of the key that a sender's device
  // has. With Asha's own device this makes 1 + 255 * 4 = 1021 rows, more than the 1,000 that
  // Supabase's API returns by default.
  await sql(
    `insert into public.devices (user_id, identity_public_key)
     select id, lpad(n::text, 43, 'k') from unnest($1::uuid[]) id, generate_series(1, 4) n`,
    [people.map(({ id }) => id)],
  );
  const devices = await asha.call('get_conversation_devices', { p_conversation_id: group });
  expect(devices).toHaveLength(1 + 255 * 4);

  // One character more than a million.
  const tooLarge = asha.writes(group, { ciphertext: 'x'.repeat(1_000_001) });
  await expect(tooLarge).rejects.toThrow('too long');
});

test('if only admins can send messages, members can still react, vote and keep their encrypted sessions', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const group = await asha.startsGroup(bela);
  await sql('update public.group_settings set only_admins_send = true where conversation_id = $1', [
    group,
  ]);
  // Bela is an ordinary member, and the setting stops only the kinds of message in the second
  // loop. Asha, who started the group, can still write after it.
  for (const message_type of ['reaction', 'control']) await bela.writes(group, { message_type });
  for (const message_type of ['text', 'media', 'system'])
    await expect(bela.writes(group, { message_type })).rejects.toThrow('Only admins can send');
  await asha.writes(group);
});

test('loading everything after the latest known time misses nothing, even if transactions overlap', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const [chat, otherChat] = [await asha.startsChat(bela), await asha.startsChat(chandra)];
  // The two messages are in different chats, so a lock on a single chat would not be enough to put
  // their deletions in order.
  const [early, late] = [await asha.writes(chat), await asha.writes(otherChat)];
  const event = () => ({ id: randomUUID(), sender_device_id: asha.deviceId, ciphertext: 'sealed' });

  // `slow` is SQL text, to be run in a transaction that stays open. `quick` is a function that
  // starts a competing write on another connection meanwhile.
  const streams = [
    {
      table: 'messages',
      time: 'created_at',
      slow: calls('send_message', asha.message(chat)),
      quick: () => bela.writes(chat),
    },
    {
      table: 'messages',
      time: 'deleted_at',
      slow: `select public.delete_message('${early.id}')`,
      quick: () => asha.call('delete_message', { p_message_id: late.id }),
    },
    {
      table: 'self_sync_events',
      time: 'created_at',
      slow: `insert into public.self_sync_events (${Object.keys(event())})
        values ('${Object.values(event()).join("', '")}')`,
      // A Supabase query is sent only when something awaits it. Returning it from an async
      // function does that, so the insert starts as soon as `quick` is called.
      quick: async () => asha.client.from('self_sync_events').insert(event()).throwOnError(),
    },
  ];
  for (const { table, time, slow, quick } of streams) {
    // Reads like a client that remembers only the latest time it has seen. The comparison is
    // strict, so a row that appears later with an earlier time would be lost for good.
    const readOn = async (latest: string): Promise<string[]> => {
      const { data } = await asha.client
        .from(table)
        .select(time)
        .gt(time, latest)
        .order(time)
        .throwOnError();
      return data.map((row) => Object(row)[time]);
    };
    let known = await readOn('2020-01-01');
    // The case to rule out: the slow write takes time 10 and stays open, the quick one takes 11
    // and commits. A reader who sees 11 then asks for what is after 11, and never gets 10.
    let second: Promise<unknown> | undefined;
    await backend.database.asCaller(asha.claims, async (query) => {
      await query(slow);
      second = quick();
      // The quick write may have to wait for the open transaction, so awaiting it alone here could
      // hang forever. 100 ms are enough to let it finish if nothing holds it back.
      await Promise.race([second, sleep(100)]);
      known = [...known, ...(await readOn(known.at(-1) ?? '2020-01-01'))];
    });
    await second;
    known = [...known, ...(await readOn(known.at(-1) ?? '2020-01-01'))];
    // The three partial reads together must equal one read from the start, without gaps, repeats
    // or a different order.
    expect(known, `${table} by ${time}`).toEqual(await readOn('2020-01-01'));
  }
});

test('members load new messages of all chats in the order of sending, a megabyte at a time', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  const chats = [await asha.startsChat(bela), await asha.startsGroup(bela)];
  const ids: string[] = [];
  // The messages alternate between the two chats. Fifteen of them have 990,000 characters and a
  // sixteenth would make 1,056,000, so the first load ends after 15 and the second brings the
  // other 5.
  for (let n = 0; n < 20; n++)
    ids.push((await asha.writes(chats[n % 2] ?? '', { ciphertext: 'x'.repeat(66_000) })).id);
  const p_since = '2020-01-01';
  const p_marks = Object.fromEntries(chats.map((id) => [id, p_since]));
  const readOn = (who: Sender, marks = p_marks) =>
    who.call('get_new_messages', { p_marks: marks, p_since });

  // Without marks the chats are only named as unmarked. The stranger, who sends marks for chats of
  // others, gets no rows and no marks back.
  expect((await readOn(bela, {})).unmarked.sort()).toEqual(chats.toSorted());
  expect(await readOn(stranger)).toMatchObject({ rows: [], end: { marks: {} } });
  const first = await readOn(bela);
  expect([first.rows.length, first.end]).toEqual([15, null]);
  // The rows come in the order of sending, so the last assignment for a chat leaves its latest
  // time. `readOn` uses this same object by default, and the second load continues from there.
  for (const row of first.rows) p_marks[row.conversation_id] = row.created_at;
  const second = await readOn(bela);
  expect([...first.rows, ...second.rows].map(({ id }) => id)).toEqual(ids);
  // `end` is null as long as there is more to load, and is set once the caller has everything.
  expect(second.end).not.toBeNull();
  expect(await stranger.call('get_last_sent_message', { p_device_id: asha.deviceId })).toEqual([]);
});

test('devices that were offline find all deleted messages, without content, even 300 of one transaction', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const chats = [await asha.startsChat(bela), await asha.startsChat(chandra)];
  const ids: string[] = [];
  for (let n = 0; n < 300; n++) ids.push((await asha.writes(chats[n % 2] ?? '')).id);
  // One statement deletes all 300, so `now()` would give them a single time. A page holds 200, and
  // asking for what is later than its last row would then skip the other 100.
  await backend.database.asCaller(asha.claims, (query) =>
    query('select public.delete_message(id) from unnest($1::uuid[]) id', [ids]),
  );

  const page = (after: string) =>
    asha.client
      .from('messages')
      .select('id, ciphertext, deleted_at')
      .not('deleted_at', 'is', null)
      .gt('deleted_at', after)
      .order('deleted_at')
      .limit(200)
      .throwOnError();
  const first = (await page('2020-01-01')).data;
  const second = (await page(first.at(-1)?.deleted_at)).data;
  // 200 and 100 rows, with no id missing. A set is used so that a repeated row cannot make up for
  // a lost one.
  expect(new Set([...first, ...second].map(({ id }) => id)).size).toBe(300);
  expect(first[0]?.ciphertext).toBe('');
});

test('people can delete only their own messages, and only within 48 hours', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const { id } = await asha.writes(chat);
  const age = (interval: string) =>
    sql('update public.messages set created_at = now() - $2::interval where id = $1', [
      id,
      interval,
    ]);
  const remove = (who: Sender) => who.call('delete_message', { p_message_id: id });
  // Tried while the message is new, so that its age cannot be the reason for the refusal.
  await expect(remove(bela)).rejects.toThrow('Only your own messages');
  await age('48 hours 1 second');
  await expect(remove(asha)).rejects.toThrow('within 48 hours');
  // Just within the limit, after one second beyond it was refused. The second removal shows that
  // deleting a deleted message is no error, so a device can repeat the call.
  await age('47 hours 59 minutes');
  await remove(asha);
  await remove(asha);
});

test('an expired message cannot be read, and its row is soon deleted', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const hourFromNow = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();
  await expect(asha.writes(chat, { expires_at: hourFromNow(-1) })).rejects.toThrow('has expired');
  await expect(asha.writes(chat, { expires_at: 'infinity' })).rejects.toThrow('in a year');

  const { id } = await asha.writes(chat, { expires_at: hourFromNow(1) });
  expect(await bela.reads(chat)).toHaveLength(1);
  // Moves the expiry to the present, as if the hour had passed. Reading must hide the message at
  // once, before the job has removed the row.
  await sql('update public.messages set expires_at = now() where id = $1', [id]);
  expect(await bela.reads(chat)).toEqual([]);
  await runJob(backend, 'expired messages');
  // Selects no columns, but a row that still existed would come back as an empty object, so an
  // empty list proves that it is gone.
  expect(await sql('select from public.messages where id = $1', [id])).toEqual([]);
});

test('members are notified at once of what happens in a conversation, and others cannot listen', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  const chat = await asha.startsChat(bela);
  await expect(stranger.hears(`conversation:${chat}`)).rejects.toThrow('Unauthorized');
  await expect(asha.hears(`user:${bela.id}`)).rejects.toThrow('Unauthorized');
  const heard = await bela.hears(`conversation:${chat}`);
  // Ignore the event for the start of the chat, which may arrive only now.
  const inChat = () => heard.filter(([event]) => event !== 'members.changed');
  const inbox = await bela.hears(`user:${bela.id}`);

  const { id, created_at } = await asha.writes(chat);
  const second = await asha.writes(chat);
  await expect.poll(() => inChat()[0]).toEqual(['message.new', { id, created_at }]);

  await bela.call('mark_conversation_receipt', { p_conversation_id: chat, p_kind: 'delivered' });
  await bela.call('mark_conversation_receipt', { p_conversation_id: chat, p_kind: 'read' });
  // A late "delivered" after "read" must not cause an event. The list below would otherwise have
  // four entries, and `toMatchObject` compares the length of arrays.
  await bela.call('mark_conversation_receipt', { p_conversation_id: chat, p_kind: 'delivered' });
  await asha.call('delete_message', { p_message_id: id });
  const at = second.created_at;
  // The first two events are the new messages. Both receipts carry the time of the second message,
  // the latest one that they cover.
  await expect
    .poll(() => inChat().slice(2))
    .toMatchObject([
      ['receipt', { user_id: bela.id, kind: 'delivered', at }],
      ['receipt', { user_id: bela.id, kind: 'read', at }],
      ['message.deleted', { id }],
    ]);
  // Needs no exact timing of its own, but shows that receipts stay out of the inbox, which has
  // just these three entries.
  expect(inbox).toMatchObject([
    ['inbox.message', { conversation_id: chat, message_id: id }],
    ['inbox.message', { conversation_id: chat, message_id: second.id }],
    ['inbox.deleted', { conversation_id: chat, message_id: id }],
  ]);
});

test('each message causes one read receipt at most, however many the device sends', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const inChat = await asha.hears(`conversation:${chat}`);
  const first = await asha.writes(chat);
  // Keeps the messages far enough apart for the times below to fit between them.
  await sleep(5);
  const second = await asha.writes(chat);
  // `Date` knows only milliseconds, so three more digits are appended as text. If the first
  // message is from .123456, the result is .124 and the receipts run from .124100 to .124119:
  // after the first message and before the second.
  const soonAfter = new Date(Date.parse(first.created_at) + 1).toISOString().slice(0, -1);
  await bela.call('mark_conversation_receipts', {
    p_receipts: times(20, (microsecond) => ({
      conversation_id: chat,
      kind: 'read',
      until: `${soonAfter}${100 + microsecond}Z`,
    })),
  });
  // Without a time it covers the whole chat, and so the second message. The events name the times
  // of the messages, not the times that the device sent.
  await bela.call('mark_conversation_receipt', { p_conversation_id: chat, p_kind: 'read' });
  await expect
    .poll(() => inChat.filter(isReceipt))
    .toMatchObject([first, second].map(({ created_at: at }) => ['receipt', { kind: 'read', at }]));
});

test('if read receipts are off, no device of the person can send them', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const chat = await asha.startsChat(bela);
  const settings = { user_id: bela.id, read_receipts: false };
  await bela.client.from('user_settings').insert(settings).throwOnError();
  const inChat = await asha.hears(`conversation:${chat}`);
  const { created_at: at } = await asha.writes(chat);
  // Bela's device asks for "read", but Asha may only hear "delivered". The setting is applied in
  // the database, so it also holds for a device that does not know it.
  await bela.call('mark_conversation_receipt', { p_conversation_id: chat, p_kind: 'read' });
  await expect
    .poll(() => inChat.filter(isReceipt))
    .toMatchObject([['receipt', { kind: 'delivered', at }]]);
});

test('members can show that they are typing, unless the other person has blocked them', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const topic = `conversation:${await asha.startsChat(bela)}`;
  expect(await rightsOn(backend, asha, topic)).toEqual({
    receives: ['broadcast'],
    sends: ['broadcast'],
  });
  // Asha is the one who is blocked. She keeps listening to the chat but can no longer broadcast to
  // it.
  await bela.client.from('blocks').insert({ blocked_user_id: asha.id }).throwOnError();
  expect(await rightsOn(backend, asha, topic)).toEqual({ receives: ['broadcast'], sends: [] });
});

/**
 * Writes a call with named parameters as SQL text. Each value goes between quotes as it is, so it
 * must not be null or contain a quote itself. Vitest runs the tests after the whole module has
 * been evaluated, so they can use this constant from above.
 */
const calls = (procedure: string, parameters: object) =>
  `select public.${procedure}(${Object.entries(parameters)
    .map(([name, value]) => `${name} => '${value}'`)
    .join()})`;

function times<Result>(count: number, make: (n: number) => Result): Result[] {
  return Array.from({ length: count }, (_, n) => make(n));
}

const isReceipt = ([event]: Heard): boolean => event === 'receipt';
