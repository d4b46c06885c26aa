/*
 * Runs the calling features against a real backend, as several signed-in people at once. Each test
 * makes its own accounts and chats, drives calls through database procedures on behalf of a person
 * and a device, and then checks what each person can read through their own client. Where a rule
 * depends on time, a test moves timestamps into the past as the database owner and runs the
 * background job itself instead of waiting. Several tests send the same request many times in
 * parallel, because the limits and the single winner have to hold under concurrency too.
 */
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { crowd, rightsOn, runJob, Sender, senders } from './sender.fixture.ts';

const backend = await ownBackend();
const sql = (text: string, ...values: unknown[]) =>
  backend.database.asOwner((query) => query(text, values));

/**
 * Fixes the procedure first, so that direct and group calls share one signature. The promise
 * resolves to the id of the call, which the other helpers take.
 */
const start =
  (procedure: string) =>
  (who: Sender, chat: string): Promise<string> =>
    who.call(procedure, {
      p_conversation_id: chat,
      p_call_type: 'voice',
      p_device_id: who.deviceId,
    });
const [rings, ringsGroup] = [start('start_direct_call'), start('start_group_call')];
const does = (who: Sender, procedure: string, call: string) =>
  who.call(procedure, { p_call_id: call, p_device_id: who.deviceId });
/**
 * Sends no device id, unlike `does`, so the server can only tell the reporting device by the
 * session of the client.
 */
const reports = (who: Sender, call: string, status: string) =>
  who.call('update_call_status', { p_call_id: call, p_status: status });
/**
 * Reads through the person's own client, so row security applies: the result is undefined when
 * they may not see the call.
 */
const statusOf = async (who: Sender, call: string) =>
  (await who.client.from('call_sessions').select('status').eq('id', call)).data?.[0]?.status;

test('strangers can neither see a call nor receive its events, answer it, join it or end it', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  const [chat, group] = [await asha.startsChat(bela), await asha.startsGroup(bela)];
  const [direct, ofGroup] = [await rings(asha, chat), await ringsGroup(asha, group)];

  for (const call of [direct, ofGroup]) {
    const both = { receives: ['broadcast'], sends: ['broadcast'] };
    expect(await rightsOn(backend, bela, `call:${call}`)).toEqual(both);
    expect(await rightsOn(backend, stranger, `call:${call}`)).toEqual({ receives: [], sends: [] });
    // A refused answer is a plain false, while joining and reporting throw. Clients that race to
    // answer therefore get a result and not an error.
    expect(await does(stranger, 'answer_call', call)).toBe(false);
    await expect(does(stranger, 'join_group_call', call)).rejects.toThrow('This call is over.');
    await expect(reports(stranger, call, 'ended')).rejects.toThrow('This call is over.');
  }
  for (const table of ['call_sessions', 'call_participants'])
    expect((await stranger.client.from(table).select()).data).toEqual([]);
  await expect(rings(stranger, chat)).rejects.toThrow('not a member');
  await expect(ringsGroup(stranger, group)).rejects.toThrow('not a member');
  // Bela is a member of this chat, but she names a device that is not hers. Membership alone must
  // not let her take Asha out of the call.
  const asAsha = { p_call_id: direct, p_device_id: asha.deviceId };
  await expect(bela.call('leave_call', asAsha)).rejects.toThrow('not signed in');
  // The caller cannot answer her own call, even from her own device.
  expect(await does(asha, 'answer_call', direct)).toBe(false);
});

test('new members of a group see no earlier calls, and of a running call only the people in it now', async () => {
  const [asha, bela, newcomer] = await senders(backend, 'asha', 'bela', 'newcomer');
  const group = await asha.startsGroup(bela);
  // Leaves a participant row behind that is marked as left, which is what a newcomer must not be
  // able to read.
  const inCall = async (one: Sender, call: string) => {
    await does(one, 'join_group_call', call);
    await does(one, 'leave_call', call);
  };
  // This call has to be over before the next one starts. While a group call runs, starting another
  // returns the running one, and there would be no earlier call to hide.
  await inCall(bela, await ringsGroup(bela, group));
  const running = await ringsGroup(asha, group);
  await does(asha, 'join_group_call', running);
  // Bela has now been in the running call and left it, so only Asha's row may be visible below.
  await inCall(bela, running);
  await asha.call('add_group_members', {
    p_conversation_id: group,
    p_member_ids: [newcomer.id],
  });

  const reads = async (one: Sender, table: string, column: string) =>
    (await one.client.from(table).select(column).throwOnError()).data;
  expect(await reads(newcomer, 'call_sessions', 'id')).toEqual([{ id: running }]);
  expect(await reads(newcomer, 'call_participants', 'user_id')).toEqual([{ user_id: asha.id }]);
  // Asha is the last one in the call, so it ends. The newcomer keeps access to a call that was
  // running when they were added.
  await does(asha, 'leave_call', running);
  expect(await statusOf(newcomer, running)).toBe('ended');
});

test('only people who may write in a chat can call there, at most 30 times in ten minutes', async () => {
  const [asha, bela, chitra] = await senders(backend, 'asha', 'bela', 'chitra');
  const [chat, group] = [await asha.startsChat(bela), await asha.startsGroup(bela, chitra)];
  // The block works in both directions, but with different messages: the blocked caller gets a
  // neutral one, and the person who blocked is told how to undo it.
  await bela.client.from('blocks').insert({ blocked_user_id: asha.id }).throwOnError();
  await expect(rings(asha, chat)).rejects.toThrow('You cannot call this person.');
  await expect(rings(bela, chat)).rejects.toThrow('Unblock this person to call them.');
  // Each person who is rung gets an invite on their own `user:` topic, so these rows show exactly
  // who was rung.
  const invited = `select topic from realtime.messages
    where event = 'call.invite' and payload ->> 'call_id' = $1`;
  const ofBela = await ringsGroup(bela, group);
  expect(await sql(invited, ofBela)).toEqual([{ topic: `user:${chitra.id}` }]);
  // Despite the block, both can join a call of their group.
  for (const procedure of ['join_group_call', 'leave_call']) await does(asha, procedure, ofBela);

  // Chitra is an ordinary member and is refused from now on. Asha started the group and can still
  // call there.
  await sql('update group_settings set only_admins_send = true where conversation_id = $1', group);
  await expect(ringsGroup(chitra, group)).rejects.toThrow('Only admins');

  const call = await ringsGroup(asha, group);
  // Bela is left out this time: a block keeps both sides from ringing each other in a group,
  // whoever of them calls.
  expect(await sql(invited, call)).toEqual([{ topic: `user:${chitra.id}` }]);

  const other = await chitra.startsChat(asha);
  // The 40 calls run at once, so a limit that is checked and counted in separate steps could let
  // more than 30 through. Chitra's refused group call must not have used up one of the 30.
  const tries = await Promise.allSettled(Array.from({ length: 40 }, () => rings(chitra, other)));
  expect(tries.filter(({ status }) => status === 'fulfilled')).toHaveLength(30);
});

test('a device that missed a ringing call finds it, unless its owner is not rung or has joined already', async () => {
  const people = await senders(backend, 'asha', 'bela', 'chitra', 'blocker', 'newcomer');
  const [asha, bela, chitra, blocker, newcomer] = people;
  // The answers come in the order of `people`, so each position in the expected arrays belongs to
  // one person.
  const finds = () => Promise.all(people.map((one) => one.call('get_ringing_call')));
  const group = await asha.startsGroup(bela, chitra, blocker);
  await blocker.client.from('blocks').insert({ blocked_user_id: asha.id }).throwOnError();
  const call = await ringsGroup(asha, group);
  const p_member_ids = [newcomer.id];
  await asha.call('add_group_members', { p_conversation_id: group, p_member_ids });
  // Asha is the caller, the blocker has blocked her, and the newcomer was added after the ringing
  // began. That leaves Bela and Chitra.
  expect(await finds()).toEqual([null, call, call, null, null]);

  await does(chitra, 'join_group_call', call);
  expect(await finds()).toEqual([null, call, null, null, null]);
  // Chitra was the only one in the call, so her leaving ends it and Bela finds nothing either.
  await does(chitra, 'leave_call', call);
  expect(await finds()).toEqual([null, null, null, null, null]);

  const direct = await rings(asha, await asha.startsChat(bela));
  expect(await finds()).toEqual([null, direct, null, null, null]);
  // The call is too old to be found after 46 seconds, although its status can still be `ringing`
  // then: the job leaves a call of 50 seconds alone in a later test.
  await sql(`update call_sessions set created_at = now() - interval '46 s' where id = $1`, direct);
  expect(await finds()).toEqual([null, null, null, null, null]);
});

test('a full group of strangers can be called once a day, and friends can still be called after that', async () => {
  const [stranger, bela, friend] = await senders(backend, 'stranger', 'bela', 'friend');
  // The friend started this chat, so they know the caller and do not count as a stranger.
  await friend.startsChat(stranger);
  // With Bela, each group holds 253 + 1 = 254 strangers. The friend is not counted.
  const many = await crowd(backend, 253);
  const first = await stranger.startsGroup(bela, friend, ...many);
  const second = await stranger.startsGroup(bela, friend, ...many);
  const left = async () => {
    // `whole_at` is when the allowance of 300 is full again, and it refills evenly over 86,400
    // seconds, or one per 288 seconds. After 254 strangers it lies 254 × 288 = 73,152 seconds
    // ahead, which gives 300 × (1 − 73,152 / 86,400) = 46. Rounding absorbs the few seconds that
    // the test takes.
    const whole = `select round(300 * (1 - extract(epoch from whole_at - now()) / 86400))::integer as left
      from public.allowances where user_id = $1 and kind = 'strangers rung'`;
    return await sql(whole, stranger.id);
  };
  await ringsGroup(stranger, first);
  // The second group needs 254 but 46 are left. The call is refused as a whole and takes nothing,
  // as the next check shows.
  await expect(ringsGroup(stranger, second)).rejects.toThrow('too fast');
  expect(await left()).toEqual([{ left: 300 - 254 }]);

  // These calls don't count, because the people who are rung know the caller or have taken part in
  // the chat.
  await rings(stranger, await stranger.startsChat(friend));
  const talking = await stranger.startsGroup(bela);
  await bela.writes(talking);
  const call = await ringsGroup(stranger, talking);
  const p_member_ids = many.map(({ id }) => id);
  // The crowd joins the group after the call has started, so `rung_by` must still return Bela
  // alone and the allowance must stay at 46.
  await stranger.call('add_group_members', { p_conversation_id: talking, p_member_ids });
  const rung = 'select rung_by(call) as id from call_sessions call where id = $1';
  expect(await sql(rung, call)).toEqual([{ id: bela.id }]);
  expect(await left()).toEqual([{ left: 300 - 254 }]);
  // The allowance belongs to the caller, so Bela can ring the very group that was refused to the
  // stranger.
  await ringsGroup(bela, second);
});

// Each row holds who reports, the status before, the reported status and the status that results.
// The server interprets a report: a caller who "rejects" a ringing call cancels it, and one who
// "cancels" an active call ends it. In an active call, a late "rejected" or "missed" from the
// callee changes nothing.
test.for([
  ['callee', 'ringing', 'busy', 'busy'],
  ['caller', 'ringing', 'rejected', 'cancelled'],
  ['callee', 'active', 'rejected', 'active'],
  ['callee', 'active', 'missed', 'active'],
  ['other device', 'active', 'failed', 'active'],
  ['callee', 'active', 'failed', 'failed'],
  ['caller', 'active', 'cancelled', 'ended'],
])(
  'when the %s of a call that is %s reports "%s", the call is %s',
  async ([who, before, said, after]) => {
    const [asha, bela] = await senders(backend, 'asha', 'bela');
    const call = await rings(asha, await asha.startsChat(bela));
    if (before === 'active') await does(bela, 'answer_call', call);
    // The same person with the same device id, but signed in a second time. Only the session tells
    // this reporter from the device that answered.
    const tablet = new Sender(await backend.signedInAgain(bela), bela.deviceId);
    const reporter = { caller: asha, callee: bela, 'other device': tablet }[who as string];

    await reports(reporter as Sender, call, said as string);
    expect(await statusOf(asha, call)).toBe(after);
    // A call that is still active fails now, since Asha takes part in it. One that has finished
    // keeps its first final status, so `busy` stays `busy`.
    await reports(asha, call, 'failed');
    expect(await statusOf(asha, call)).toBe(after === 'active' ? 'failed' : after);
  },
);

test('when a call is answered ten times at once, only one answer gets it', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const call = await rings(asha, await asha.startsChat(bela));
  // All ten answers come from the same device, so even a repeated request must not get the call
  // twice.
  const answers = Array.from({ length: 10 }, () => does(bela, 'answer_call', call));
  expect((await Promise.all(answers)).filter(Boolean)).toHaveLength(1);
});

test('nine people who start a group call at once share one call, which has room for eight and ends with the last', async () => {
  const [asha, ...others] = await senders(backend, 'asha', ...Array<string>(8).fill('other'));
  const everybody = [asha, ...others];
  const group = await asha.startsGroup(...others);
  const calls = await Promise.all(everybody.map((one) => ringsGroup(one, group)));
  const [call = ''] = calls;
  expect(new Set(calls).size).toBe(1);

  const joins = await Promise.allSettled(
    everybody.map((one) => does(one, 'join_group_call', call)),
  );
  // `toMatchObject` also compares the length of arrays, so exactly one of the nine joins fails and
  // eight succeed.
  expect(joins.filter(({ status }) => status === 'rejected')).toMatchObject([
    { reason: { code: '53400' } },
  ]);
  // This includes the person who found no room. `Promise.all` would reject if leaving a call that
  // one never joined threw an error.
  await Promise.all(everybody.map((one) => does(one, 'leave_call', call)));
  expect(await statusOf(asha, call)).toBe('ended');
});

test('people who are removed from a group, logged out or silent for a minute are no longer in its call', async () => {
  const people = await senders(backend, 'asha', 'removed', 'revoked', 'silent');
  const [asha, removed, revoked, silent] = people;
  const group = await asha.startsGroup(removed, revoked, silent);
  const call = await ringsGroup(asha, group);
  for (const one of people) await does(one, 'join_group_call', call);

  await asha.call('remove_group_member', { p_conversation_id: group, p_user_id: removed.id });
  await sql('update devices set revoked_at = now() where id = $1', revoked.deviceId);
  // The call itself is over a minute old too. It must survive the job because Asha is still in it,
  // unlike a group call that nobody joined.
  await sql(`update call_sessions set created_at = now() - interval '61 s' where id = $1`, call);
  await sql(
    `update call_participants set heard_at = now() - interval '61 s' where device_id = $1`,
    silent.deviceId,
  );
  const present = async () => {
    // The job skips a call that is locked, such as by its push, so it may have to run again.
    await runJob(backend, 'lost calls');
    return (await asha.client.from('call_participants').select('user_id').is('left_at', null)).data;
  };
  await expect.poll(present).toEqual([{ user_id: asha.id }]);
  // A late heartbeat returns false and does not bring a silent device back into the call.
  const beats = people.map((one) => does(one, 'call_heartbeat', call));
  expect(await Promise.all(beats)).toEqual([true, false, false, false]);
});

test('after a minute, a call that still rings is missed, and a group call that nobody joined has ended', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const direct = await rings(asha, await asha.startsChat(bela));
  const ofGroup = await ringsGroup(asha, await asha.startsGroup(bela));
  // Ages both calls at once, as they share a caller. The age is set from the present time and not
  // added up, so the polling below can repeat this.
  const after = async (age: string) => {
    const aged = 'update call_sessions set created_at = now() - $1::interval where caller_id = $2';
    await sql(aged, age, asha.id);
    await runJob(backend, 'lost calls');
    return [await statusOf(bela, direct), await statusOf(bela, ofGroup)];
  };
  // A group call is `active` from its start, even before anybody joins.
  expect(await after('50 s')).toEqual(['ringing', 'active']);
  await expect.poll(() => after('61 s')).toEqual(['missed', 'ended']);
});
