/*
 * Tests the database functions of spaces against one running backend, which all tests here share.
 * A test gets its people from senders and a space from makeSpace, then calls the functions as
 * these people. Direct SQL as the owner prepares large amounts of data, changes state that no call
 * would reach quickly, and inspects the tables. Since the tables are shared, checks either filter
 * by space or person, or clear a table first. Background jobs are started by the tests themselves,
 * so that their effects can be checked without waiting for a schedule.
 */
import { randomUUID } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { crowd, key, runJob, type Sender, senders } from './sender.fixture.ts';
import { addFile, makeSpace, SEALED, say, upload } from './space.fixture.ts';

const backend = await ownBackend();
/**
 * Runs as the owner of the database, not as a member, so a test can write and read rows directly.
 * The Row type is only claimed by the caller and not checked.
 */
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

const ONLY_SEALED = 'This Space takes only encrypted messages and files.';

// Asha sends the same nonce three times and Bela sends it twice. The five answers contain two ids,
// so a nonce identifies a retry only among the messages of one author. Retries also get the time
// of the stored message, which is why there are exactly two times.
test('simultaneous retries store one message, and simultaneous messages get different times', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const { open } = await makeSpace(asha, 'community', bela);
  const tries = await Promise.all(
    [asha, asha, asha, bela, bela].map((who) => say(who, open, 'hello', { p_nonce: 'same' })),
  );
  expect(new Set(tries.map(({ id }) => id)).size).toBe(2);
  expect(new Set(tries.map(({ createdAt }) => createdAt)).size).toBe(2);
});

test('marking a message as read keeps the mentions in newer messages', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const { open } = await makeSpace(asha, 'community', bela);
  const { id: read } = await say(asha, open, `one <@${bela.id}>`);
  const { id: newer } = await say(asha, open, '@everyone');
  await say(asha, open, 'three');
  const mentionsAfterReading = async (p_message: string) => {
    await bela.call('space_ack_channel', { p_channel: open, p_message });
    const states: object[] = await bela.call('space_get_read_states');
    return states.find((state) => 'channelId' in state && state.channelId === open);
  };
  expect(await mentionsAfterReading(read)).toMatchObject({ mentionCount: 1 });
  expect(await mentionsAfterReading(newer)).toMatchObject({ mentionCount: 0 });
  // A slower device marks an older message as read.
  expect(await mentionsAfterReading(read)).toMatchObject({ mentionCount: 0 });
});

test('only one of several people gets the last use of an invite, or the last place in a voice channel', async () => {
  const [owner, ...others] = await senders(backend, 'owner', 'a', 'b', 'c', 'd');
  const { id, code } = await makeSpace(owner);
  // The losers' calls reject, so allSettled is needed to wait for all four and count those that
  // succeeded. Promise.all would fail at the first refusal.
  const winners = async (procedure: string, parameters: object) =>
    (await Promise.allSettled(others.map((who) => who.call(procedure, parameters)))).filter(
      ({ status }) => status === 'fulfilled',
    );
  const once = await owner.call('space_create_invite', {
    p_space: id,
    p_channel: null,
    p_max_uses: 1,
    p_max_age: 0,
  });
  expect(await winners('space_accept_invite', { p_code: once.code })).toHaveLength(1);
  // Voice channels need members, so everybody joins with the space's other code first. One of the
  // four is already a member through the single-use invite, and the result of this call doesn't
  // matter.
  await winners('space_accept_invite', { p_code: code });
  const room = await owner.call('space_create_channel', {
    p_space: id,
    p_type: 'voice',
    p_name: 'Booth',
    p_parent: null,
    p_topic: null,
    p_private: false,
    p_allow_roles: [],
    p_user_limit: 1,
  });
  // All four ask at once for the one place that p_user_limit leaves. Checking the number of people
  // and adding one must therefore happen as one step.
  expect(await winners('space_join_voice', { p_channel: room.id })).toHaveLength(1);
});

test('somebody who leaves and joins again with the same invite uses it only once', async () => {
  const [owner, restless, guest] = await senders(backend, 'owner', 'restless', 'guest');
  const { id: p_space } = await makeSpace(owner);
  // The invite allows two uses. Both turns of restless count as one, guest takes the second, and
  // the last attempt finds none left. If each return counted, guest would already be refused.
  const invite = { p_space, p_channel: null, p_max_uses: 2, p_max_age: 0 };
  const { code: p_code } = await owner.call('space_create_invite', invite);
  for (let turn = 0; turn < 2; turn++) {
    await restless.call('space_accept_invite', { p_code });
    await restless.call('space_leave', { p_space });
  }
  await guest.call('space_accept_invite', { p_code });
  await expect(restless.call('space_accept_invite', { p_code })).rejects.toThrow('invalid');
});

test('sending, inviting, creating spaces and guessing invites are refused above their limits', async () => {
  const [asha] = await senders(backend, 'asha');
  const { id, open } = await makeSpace(asha);
  const invite = { p_space: id, p_channel: null, p_max_uses: 0, p_max_age: 0 };
  // Each pair names an allowance and an action that draws on it. Sending a message draws on two of
  // them, so it is tried once for each. Guessed invite codes draw on the same allowance as
  // searches.
  for (const [kind, attempt] of [
    ['deliveries', () => say(asha, open, 'hello')],
    ['bytes', () => say(asha, open, 'hello')],
    ['space invites', () => asha.call('space_create_invite', invite)],
    ['spaces', () => makeSpace(asha)],
    ['space searches', () => asha.call('space_accept_invite', { p_code: 'guessed1' })],
  ] as const) {
    // Forgets what the earlier kinds have used, so that only the kind under test can cause the
    // refusal.
    await sql('delete from public.allowances where user_id = $1', [asha.id]);
    // The first attempt creates the rows of the allowances again. Its own failure is ignored,
    // because a guessed code is refused anyway.
    await attempt().catch(() => {});
    // Moves this one allowance out of reach instead of repeating the action until it is used up.
    // The second attempt must then fail because of it, and the kind is shown if it doesn't.
    await sql(
      `update public.allowances set whole_at = 'infinity' where user_id = $1 and kind = $2`,
      [asha.id, kind],
    );
    await expect(attempt(), kind).rejects.toThrow('too fast');
  }
});

test('Guardian blocks invite links that the app has listed, and counts mentions in encrypted messages', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const [plain, closed] = [
    await makeSpace(owner, 'community', member),
    await makeSpace(owner, 'private', member),
  ];
  const save = (spaceId: string, fields: object) =>
    owner.call('space_save_guardian_rule', {
      p_rule: { id: randomUUID(), spaceId, name: 'No', enabled: true, ...fields },
    });
  await save(plain.id, { kind: 'invites', inviteLinks: ['halu.test/s/'] });
  await save(closed.id, { kind: 'mention_spam', mentionLimit: 1 });
  // An address of the same host outside the listed path is accepted. The next one differs from the
  // listed prefix in upper and lower case, and must still be blocked.
  await say(member, plain.open, 'https://halu.test/about');
  await expect(say(member, plain.open, 'https://HALU.test/s/abc')).rejects.toThrow('Guardian');
  // The server can't read mentions inside the ciphertext, so the sender lists them beside it. Two
  // people are mentioned here, which is above the limit of 1.
  const sealed = { p_ciphertext: SEALED, p_key_version: 1, p_mentions: [owner.id, member.id] };
  await expect(say(member, closed.open, null, sealed)).rejects.toThrow('Guardian');
});

test('however often Guardian blocks a member, the audit log has one entry for each rule and hour', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id, open } = await makeSpace(owner, 'community', member);
  for (const word of ['spam', 'scam']) {
    const rule = { id: randomUUID(), spaceId: id, name: word, kind: 'keyword', keywords: [word] };
    const p_rule = { ...rule, enabled: true, exemptRoleIds: [] };
    await owner.call('space_save_guardian_rule', { p_rule });
  }
  // Each of the two rules blocks two messages, all sent at once. Every attempt is refused, but
  // only the first for each rule may add an entry, so the log ends with two entries instead of
  // four.
  const texts = ['spam', 'scam', 'spam', 'scam'];
  const tries = await Promise.allSettled(texts.map((text) => say(member, open, text)));
  expect(tries.map(({ status }) => status)).toEqual(texts.map(() => 'rejected'));
  // Reads the log through the owner's own client instead of as the database owner, so the owner's
  // right to see these entries is tested too.
  const log = owner.client.from('space_audit_log').select().eq('action', 'GUARDIAN_BLOCK');
  expect((await log.throwOnError()).data).toMatchObject([
    { actor_id: member.id },
    { actor_id: member.id },
  ]);
});

test('a member who keeps repeating an action that everybody may do adds ten entries an hour to the audit log', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id: p_space, open, staff } = await makeSpace(owner, 'community', member);
  // Lets the member take and return the staff role without a moderator, which makes a role change
  // one of the actions that can be repeated.
  await owner.call('space_update_role', { p_role: staff, p_patch: { selfAssignable: true } });
  const rename = (who: Sender, p_channel: string, name: string) =>
    who.call('space_update_channel', { p_channel, p_patch: { name } });
  // Eleven rounds are one more than the ten entries that are kept for each kind of action.
  for (let n = 0; n < 11; n++) {
    const thread = await member.call('space_create_thread', {
      ...{ p_parent: open, p_name: 'plans', p_from: null, p_private: false, p_tags: [] },
    });
    await rename(member, thread.id, `plans ${n}`);
    // Even rounds add the role and odd rounds remove it, so each round makes a real change.
    // Setting the same roles again might not be logged at all.
    const p_roles = n % 2 ? [] : [staff];
    await member.call('space_set_member_roles', { p_space, p_user: member.id, p_roles });
    const limits = { p_channel: null, p_max_uses: 0, p_max_age: 0 };
    const { code } = await member.call('space_create_invite', { p_space, ...limits });
    await member.call('space_revoke_invite', { p_code: code });
    await rename(owner, open, `lobby ${n}`);
  }
  // Takes everything the member did, and channel changes by anybody. Grouping by person keeps the
  // member's renamed threads apart from the owner's renamed channel.
  const counts = await sql(
    `select action, count(*)::integer from public.space_audit_log
     where space_id = $1 and (actor_id = $2 or action = 'CHANNEL_UPDATE')
     group by actor_id, action order by count, action`,
    [p_space, member.id],
  );
  // The rows are sorted by count and then by name. The last one belongs to the owner, whose eleven
  // changes are all logged, because the limit covers what everybody may do and not the work of a
  // moderator.
  expect(counts.map((row) => Object.values(row as object).join(' '))).toEqual([
    'CHANNEL_UPDATE 10',
    'INVITE_CREATE 10',
    'INVITE_DELETE 10',
    'MEMBER_ROLE_UPDATE 10',
    'THREAD_CREATE 10',
    'CHANNEL_UPDATE 11',
  ]);
});

test('blocked and searched words are found in every Unicode form of their letters', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id: spaceId, open } = await makeSpace(owner, 'community', member);
  // Both strings show the same word. The first has one code point for its third letter, U+09DC,
  // and the second has U+09A1 followed by U+09BC. Unicode treats them as equal, but a plain
  // comparison doesn't.
  const [one, other] = ['চো\u09aa\u09dcা', 'চো\u09aa\u09a1\u09bcা'];
  await owner.call('space_save_guardian_rule', {
    p_rule: {
      id: randomUUID(),
      spaceId,
      name: 'No',
      enabled: true,
      kind: 'keyword',
      keywords: [one, 'é'],
    },
  });
  // The last text also differs in case, and has its accent as a separate code point. The keyword
  // matches it as the end of a longer word.
  for (const text of [one, other, 'CAFE\u0301'])
    await expect(say(member, open, text), text).rejects.toThrow('Guardian');

  // The rule doesn't stop the owner, so both forms can be stored for the search. Each query must
  // find both, newest first, with the code points as they were written.
  for (const text of [one, other]) await say(owner, open, text);
  for (const p_query of [one, other])
    expect(
      await member.call('space_search_messages', { p_space: spaceId, p_query, p_from: null }),
    ).toMatchObject([{ content: other }, { content: one }]);

  const update = (p_patch: object) => owner.call('space_update', { p_space: spaceId, p_patch });
  await update({ description: one, isDiscoverable: true });
  for (const p_query of [one, other])
    expect(await member.call('space_list_discoverable', { p_query })).toMatchObject([
      { id: spaceId },
    ]);
  // Takes the space out of the public list again, because that list is shared with the other
  // tests.
  await update({ isDiscoverable: false });
});

test('deleting a large channel deletes all its messages, and deleting an account updates the member count', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id, hidden } = await makeSpace(owner, 'community', member);
  // Written directly, because sending 1,500 messages one by one would be slow and would run into
  // the sending limits.
  await sql(
    `insert into public.space_messages (channel_id, space_id, author_id, kind, created_at)
     select $1, $2, $3, 'default', now() - n * interval '1 second' from generate_series(1, 1500) n`,
    [hidden, id, owner.id],
  );
  await owner.call('space_delete_channel', { p_channel: hidden });
  // The call removes the channel, and this job removes the messages that it leaves behind. Waiting
  // for the job keeps the next check from running too early.
  await runJob(backend, 'messages of deleted channels');
  expect(await sql('select from public.space_messages where channel_id = $1', [hidden])).toEqual(
    [],
  );

  // Deletes the account itself, without leaving the space first. The count must fall from 2 to 1,
  // and deleting the owner's account afterwards must take the space's channels with it.
  await sql('delete from auth.users where id = $1', [member.id]);
  expect(await owner.call('space_list_mine')).toMatchObject([{ memberCount: 1 }]);
  await sql('delete from auth.users where id = $1', [owner.id]);
  expect(await sql('select from public.space_channels where space_id = $1', [id])).toEqual([]);
});

test('deleting a forum reads neither the members for each post nor the messages of other channels', async () => {
  const [owner] = await senders(backend, 'owner');
  const { id, open, hidden } = await makeSpace(owner);
  await sql(`insert into public.space_members (space_id, user_id) select $1, unnest($2::uuid[])`, [
    id,
    (await crowd(backend, 100)).map((person) => person.id),
  ]);
  // The hidden channel serves as the forum here: 100 threads have it as their parent, so deleting
  // it deletes them too.
  await sql(
    `insert into public.space_channels (space_id, type, parent_id, name)
     select $1, 'public_thread', $2, 'post' from generate_series(1, 100)`,
    [id, hidden],
  );
  await sql(
    `insert into public.space_messages (channel_id, space_id, author_id, kind, created_at)
     select $1, $2, $3, 'default', now() - n * interval '1 second' from generate_series(1, 5000) n`,
    [open, id, owner.id],
  );
  // Without fresh statistics, the planner might choose a plan for an almost empty table and read
  // far more rows than usual.
  await sql('analyze public.space_messages');
  // These statistics cover only the current transaction, so both readings and the deletion have to
  // share one callback.
  await backend.database.asOwner(async (query) => {
    // Compared before and after, because the counts may include earlier queries of this connection.
    const rowsRead = async () => {
      const [sum] = await query<{ rows: number }>(
        `select sum(seq_tup_read + idx_tup_fetch)::integer as rows from pg_stat_xact_user_tables
         where relname in ('space_members', 'space_messages')`,
      );
      return sum?.rows ?? 0;
    };
    const before = await rowsRead();
    await query('delete from public.space_channels where id = $1', [hidden]);
    // The space has 101 members, so reading them for each of 100 posts would take 10,100 rows.
    // Reading the other channel once would take 5,000. Either mistake ends far above 1,000.
    expect((await rowsRead()) - before).toBeLessThan(1000);
  });
});

test('the list of communities estimates how many members are online from 300 of them', async () => {
  const [owner] = await senders(backend, 'owner');
  const { id } = await makeSpace(owner);
  await owner.call('space_update', { p_space: id, p_patch: { isDiscoverable: true } });
  await sql(`insert into public.space_members (space_id, user_id) select $1, unnest($2::uuid[])`, [
    id,
    (await crowd(backend, 1000)).map((person) => person.id),
  ]);
  // Marks the 300 members with the lowest ids as seen just now, and leaves the other 701 without
  // an entry.
  await sql(
    `insert into public.last_seen
     select user_id, now() from public.space_members where space_id = $1 order by user_id limit 300`,
    [id],
  );
  const listed = await owner.call('space_list_discoverable', { p_query: 'chess' });
  // All 300 members of the sample are online, so the estimate is 300 / 300 of 1,001 members, which
  // is 1,001. An exact count would give 300. This fails if the function picks its sample in
  // another order.
  expect(listed).toMatchObject([{ memberCount: 1001, onlineCount: 1001 }]);
});

test('an event in a hidden channel is sent once, however many members may view it', async () => {
  const [owner, plain] = await senders(backend, 'owner', 'plain');
  const { id, staff, hidden, stage } = await makeSpace(owner, 'community', plain);
  await sql(`insert into public.space_members (space_id, user_id) select $1, unnest($2::uuid[])`, [
    id,
    (await crowd(backend, 100)).map((person) => person.id),
  ]);
  // Gives the role to all 102 members at once, so that all of them may view the hidden channel.
  await sql('update public.space_members set role_ids = $2 where space_id = $1', [id, [staff]]);
  const thread = await plain.call('space_create_thread', {
    ...{ p_parent: hidden, p_name: 'plans', p_from: null, p_private: false, p_tags: [] },
  });
  // Returns the types of all events that one action causes. Duplicates stay in the list, so an
  // event sent to each of the 102 members would show up 102 times. Earlier events are deleted
  // first, because the table also holds those of the preparation.
  const told = async (happen: () => Promise<unknown>) => {
    await sql('delete from realtime.messages where true');
    await happen();
    const rows = await sql<{ type: string }>(
      `select payload ->> 'type' as type from realtime.messages order by 1`,
    );
    return rows.map(({ type }) => type);
  };
  expect(await told(() => say(plain, thread.id, 'hello'))).toEqual([
    'channel.bump',
    'messages.changed',
  ]);
  const p_patch = { name: 'new plans' };
  const rename = { p_channel: thread.id, p_patch };
  expect(await told(() => plain.call('space_update_channel', rename))).toEqual(['channel.changed']);
  const join = { p_channel: stage };
  expect(await told(() => plain.call('space_join_voice', join))).toEqual(['voice.upsert']);

  // Nobody has this new role. A channel for it alone is therefore visible to no ordinary member.
  const { id: helpers } = await owner.call('space_create_role', { p_space: id, p_patch: {} });
  const make = (...p_allow_roles: string[]) =>
    owner.call('space_create_channel', {
      ...{ p_space: id, p_type: 'text', p_name: 'new', p_parent: null, p_topic: null },
      ...{ p_private: true, p_allow_roles, p_user_limit: 0 },
    });
  // Only the owner may view the first channel, and all members may view the second.
  expect(await told(() => make(helpers))).toEqual(['refresh']);
  expect(await told(() => make(helpers, staff))).toEqual(['refresh']);
});

test("requests of non-members don't wait for a space's locks, so they can't block its members", async () => {
  const [owner, stranger] = await senders(backend, 'owner', 'stranger');
  const { id, open } = await makeSpace(owner);
  // Both locks are held until this callback ends, and the callback waits for the stranger's
  // requests. If these needed one of the locks, neither side could continue and the test would
  // time out.
  await backend.database.asOwner(async (query) => {
    // The key must be computed exactly as the functions compute it for a space. With another key,
    // this would lock something that no request needs, and the test would pass without proving
    // anything.
    await query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [id]);
    await query('select from public.space_channels where id = $1 for update', [open]);
    await expect(say(stranger, open, 'hello')).rejects.toThrow('You do not have permission');
    await expect(stranger.call('space_delete', { p_space: id })).rejects.toThrow('Only the owner');
  });
});

test('roles that two moderators give one member at the same moment are both kept', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id: p_space, staff } = await makeSpace(owner, 'community', member);
  const { id: sailor } = await owner.call('space_create_role', { p_space, p_patch: {} });
  // Sends the wanted roles together with those that the moderator saw. Only the difference is
  // applied, so the calls can run one after another here: an outdated p_known has the same effect
  // as two moderators acting at once.
  const set = (p_roles: string[], p_known: string[]) =>
    owner.call('space_set_member_roles', { p_space, p_user: member.id, p_roles, p_known });
  const held = async () =>
    (await owner.call('space_get_snapshot', { p_space })).members.find(
      ({ userId }: { userId: string }) => userId === member.id,
    )?.roleIds;
  // Both calls claim to have seen no roles. The second one adds sailor and must leave staff alone,
  // because staff is missing from p_known as well.
  await set([staff], []);
  await set([sailor], []);
  expect(await held()).toEqual(expect.arrayContaining([staff, sailor]));
  // Each moderator removes one role while still seeing both.
  await set([staff], [staff, sailor]);
  // The previous call has removed sailor, which this moderator still lists. Since sailor is in
  // both lists, it counts as unchanged and isn't added again. Only staff is removed, so nothing
  // remains.
  await set([sailor], [staff, sailor]);
  expect(await held()).toEqual([]);
});

test('permissions that two admins switch at the same moment both change, in a role and in a channel', async () => {
  const [owner] = await senders(backend, 'owner');
  const { id: p_space, staff, open } = await makeSpace(owner);
  const snapshot = () => owner.call('space_get_snapshot', { p_space });
  const setRole = (permissions: string, p_known: string) =>
    owner.call('space_update_role', { p_role: staff, p_patch: { permissions }, p_known });
  // The last argument holds the allowed and denied permissions as this admin saw them. Both are
  // needed, since one permission can move from one side to the other.
  const setChannel = (p_allow: string, p_deny: string, [allow, deny]: [string, string]) =>
    owner.call('space_set_overwrite', {
      ...{ p_channel: open, p_type: 0, p_target: staff, p_allow, p_deny },
      ...{ p_known_allow: allow, p_known_deny: deny },
    });

  await setRole('12', '0');
  // One admin removes permission 8 and another adds 1. Both still see 12.
  await setRole('4', '12');
  // From 12 to 4 removes 8, which leaves 4. From 12 to 13 adds 1, which makes 5. Storing the
  // numbers as sent would end at 13 and bring 8 back.
  await setRole('13', '12');
  const { roles } = await snapshot();
  expect(roles.find(({ id }: { id: string }) => id === staff)).toMatchObject({ permissions: '5' });

  await setChannel('1024', '2048', ['0', '0']);
  // One admin denies what the other allows, and the later change counts.
  await setChannel('33792', '2048', ['1024', '2048']);
  // 33792 is 32768 + 1024, so the call above allows 32768. This one has it in 34816, which is
  // 32768 + 2048, and so moves it to the denied side.
  await setChannel('1024', '34816', ['1024', '2048']);
  // Moves 2048 from denied to allowed, still based on the first state. The denied 32768 isn't part
  // of this change and stays, which gives 3072 allowed and 32768 denied.
  await setChannel('3072', '0', ['1024', '2048']);
  const { channels } = await snapshot();
  expect(channels.find(({ id }: { id: string }) => id === open).overwrites).toMatchObject([
    { id: staff, allow: '3072', deny: '32768' },
  ]);
});

test("a moderator's invitation to speak unmutes only listeners who have raised their hand", async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id: p_space, staff, stage } = await makeSpace(owner, 'community', member);
  // Written as a power, because shifts in JavaScript work on 32 bits, and 1 << 32 would be 1.
  const MAY_ASK = 2 ** 32;
  await owner.call('space_update_role', { p_role: staff, p_patch: { permissions: MAY_ASK } });
  await owner.call('space_set_member_roles', { p_space, p_user: member.id, p_roles: [staff] });
  await member.call('space_join_voice', { p_channel: stage });
  const set = (p_patch: object) => member.call('space_update_voice', { p_patch });
  // With suppress false, the owner makes the member a speaker, and with true a listener again.
  const moderate = (suppress: boolean) =>
    owner.call('space_moderate_voice', { p_space, p_user: member.id, p_action: { suppress } });
  // The member is the only person in a voice channel of this space, so the first voice state is
  // theirs.
  const isMuted = async () =>
    (await owner.call('space_get_snapshot', { p_space })).voiceStates[0].selfMute;

  // The second time, the member is already a speaker.
  for (const _ of [1, 2]) {
    await moderate(false);
    expect(await isMuted()).toBe(true);
  }
  await moderate(true);
  // The member unmutes while still a listener. That must not count as consent: becoming a speaker
  // mutes them again.
  await set({ selfMute: false });
  await moderate(false);
  expect(await isMuted()).toBe(true);

  await moderate(true);
  // Raising the hand is what allows the invitation to unmute. The steps are otherwise the same as
  // above, so this alone explains the different result.
  await set({ requestToSpeak: true });
  await moderate(false);
  expect(await isMuted()).toBe(false);
});

test('people who write and leave at once can be banned, and their messages deleted', async () => {
  const [owner, spammer, coward] = await senders(backend, 'owner', 'spammer', 'coward');
  const { id: p_space, open, code } = await makeSpace(owner, 'community', spammer, coward);
  await say(spammer, open, 'buy now');
  await spammer.call('space_leave', { p_space });
  // Works on an id instead of a current member, since both people have already left. Banning the
  // same person again must be possible too, because the second call is the one that deletes
  // messages.
  const ban = ({ id: p_user }: { id: string }, p_purge_seconds: number) =>
    owner.call('space_ban_member', { p_space, p_user, p_reason: null, p_purge_seconds });
  // The first ban deletes no messages. The second one deletes those of the last hour.
  for (const seconds of [0, 3600]) await ban(spammer, seconds);
  const page = { p_channel: open, p_before: null, p_limit: 50 };
  // Searches the whole answer as text, so the words may not remain in any field of any message.
  expect(JSON.stringify(await owner.call('space_get_messages', page))).not.toContain('buy now');

  // Deletes all of their own messages, including the notice that they joined.
  await say(coward, open, 'nasty');
  for (const { id: p_message, authorId } of await owner.call('space_get_messages', page))
    if (authorId === coward.id) await coward.call('space_delete_message', { p_message });
  await coward.call('space_leave', { p_space });
  const told = () => sql('select from realtime.messages where topic = $1', [`spuser:${coward.id}`]);
  // Leaving may already have sent events to this person, so the list is compared with its earlier
  // state and not with an empty one.
  const before = await told();
  await ban(coward, 0);
  // Otherwise people could send events to anybody's devices, by banning them from their own space.
  expect(await told()).toEqual(before);
  for (const banned of [spammer, coward])
    await expect(banned.call('space_accept_invite', { p_code: code })).rejects.toThrow('banned');
  // A random id stands for somebody who has nothing to do with the space, and the ban must be
  // refused.
  await expect(ban({ id: randomUUID() }, 0)).rejects.toThrow("You can't ban this member");
});

test('a member can add 20 reactions to a message, and channels can be added after the highest position', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id: p_space, open: p_channel } = await makeSpace(owner, 'community', member);
  const { id: p_message } = await say(owner, p_channel, 'hello');
  const react = (who: Sender, p_emoji: string) =>
    who.call('space_toggle_reaction', { p_message, p_emoji });
  for (let n = 0; n < 20; n++) await react(member, `${n}`);
  await expect(react(member, '20')).rejects.toThrow('Reaction limit reached (20).');
  // This is the 21st different reaction on the message, so the limit of 20 applies to each person
  // and not to the message.
  await react(owner, '20');
  // A second call with the same reaction removes it. The member goes from 20 down to 19, and then
  // has room for the one that was refused before.
  await react(member, '19');
  await react(member, '20');

  // This is the highest value of a Postgres integer. Giving the next channel this position plus
  // one would overflow, so creating it must simply succeed.
  const p_order = [{ id: p_channel, parentId: null, position: 2 ** 31 - 1 }];
  await owner.call('space_reorder_channels', { p_space, p_order });
  const channel = { p_space, p_type: 'text', p_name: 'new', p_parent: null, p_topic: null };
  const rights = { p_private: false, p_allow_roles: [], p_user_limit: 0 };
  await owner.call('space_create_channel', { ...channel, ...rights });
});

test('a search finds a rare word behind 50,000 newer messages, but only in channels that the member may view', async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id: p_space, open, hidden } = await makeSpace(owner, 'community', member);
  // Writes one message for each number of seconds in the range, so a higher number means an older
  // message. Without a last number, it writes a single one. The casts tell Postgres which variant
  // of generate_series is meant.
  const write = (channel: string, text: string, first: number, last = first) =>
    sql(
      `insert into public.space_messages (channel_id, space_id, author_id, kind, content, created_at)
       select $1, $2, $3, 'default', $4, now() - n * interval '1 second' from generate_series($5::int, $6::int) n`,
      [channel, p_space, owner.id, text, first, last],
    );
  await write(open, 'Good morning', 1, 50_000);
  await write(open, 'An old Mango', 50_001);
  await write(hidden, 'A hidden mango', 50_002);

  const search = async (who: Sender, p_query: string, p_from: string | null = null) => {
    const found = await who.call('space_search_messages', { p_space, p_query, p_from });
    return found.map(({ content }: { content: string }) => content);
  };
  expect(await search(member, 'MANGO')).toEqual(['An old Mango']);
  // The third argument limits the search to messages by the person with this username. The member
  // has written none of the matching ones.
  expect(await search(member, 'mango', 'owner')).toEqual(['An old Mango']);
  expect(await search(member, 'mango', 'member')).toEqual([]);
  // Of 50,000 matching messages, one search returns 50. The rare word above is older than all of
  // them, so a search that looked only at the newest messages would miss it.
  expect(await search(member, 'morning')).toEqual(Array(50).fill('Good morning'));
  expect(await search(owner, 'mango')).toHaveLength(2);
});

test("leaving and joining again doesn't end a timeout", async () => {
  const [owner, member] = await senders(backend, 'owner', 'member');
  const { id: p_space, open, code } = await makeSpace(owner, 'community', member);
  const timesOut = (p_until: string | null) =>
    owner.call('space_timeout_member', { p_space, p_user: member.id, p_until, p_reason: null });
  // Tries to get rid of the timeout by becoming a new member. The same steps must work once the
  // owner has ended the timeout, which shows that nothing else stops the message.
  const returnsAndWrites = async () => {
    await member.call('space_leave', { p_space });
    await member.call('space_accept_invite', { p_code: code });
    await say(member, open, 'back');
  };
  await timesOut('2100-01-01');
  await expect(returnsAndWrites()).rejects.toThrow('You are timed out');
  await timesOut(null);
  await returnsAndWrites();
});

test('a thousand files from channels push no folder out of the file list', async () => {
  const [owner] = await senders(backend, 'owner');
  const { id, open } = await makeSpace(owner);
  // The folder is created before the thousand files and is therefore the oldest entry. The list is
  // newest first, so the folder must still come last. A limit shared by folders and files from
  // channels would cut it off.
  const folder = await addFile(owner, id);
  await sql(
    `insert into public.space_files (space_id, channel_id, uploader_id, is_folder, name, url)
     select $1, $2, $3, false, 'photo', 'https://files.invalid/' || n from generate_series(1, 1000) n`,
    [id, open, owner.id],
  );
  expect((await owner.call('space_list_files', { p_space: id })).at(-1)).toEqual(folder);
});

describe('a private space', () => {
  const stateOf = (who: Sender, p_space: string) =>
    who.call('space_member_devices', { p_space, p_device: who.deviceId });
  // Shares a key with the devices of the receivers. The letter fills the sealed text and marks
  // which call an envelope came from, so the tests can tell whose version was kept.
  const put = (
    who: Sender,
    p_space: string,
    p_is_new_key: boolean,
    letter: string,
    ...receivers: Sender[]
  ) =>
    who.call('space_put_key_envelopes', {
      p_space,
      p_key_version: 1,
      p_is_new_key,
      p_envelopes: receivers.map(({ deviceId }) => ({
        deviceId,
        envelope: { v: 1, sealed: key(letter, 107) },
      })),
    });
  // Reads through the person's own client, so it returns the envelopes that this person may see,
  // reduced to their letters.
  const lettersOf = async ({ client }: Sender) =>
    (await client.from('space_key_envelopes').select()).data?.map(
      ({ envelope }) => envelope.sealed[0],
    );

  test('accepts only encrypted messages and files', async () => {
    const [asha] = await senders(backend, 'asha');
    const { id, open } = await makeSpace(asha, 'private');
    const sealed = { p_ciphertext: SEALED, p_key_version: 1 };
    // A sealed message and a sealed folder are accepted first. The refusals below therefore come
    // from the unsealed parts and not from missing rights, and the edit and the new name get
    // something real to work on.
    const message = await say(asha, open, null, sealed);
    const folder = await addFile(asha, id, { p_name: null, p_sealed: SEALED });
    const edit = {
      p_message: message.id,
      p_content: 'hello',
      p_ciphertext: null,
      p_key_version: 1,
    };
    // Covers plain text alone, plain text beside a ciphertext, a ciphertext in the wrong form, and
    // a plain attachment beside a valid ciphertext. The same goes for edits and for the names of
    // files. If an attempt is accepted, its source is shown.
    for (const attempt of [
      () => say(asha, open, 'hello'),
      () => say(asha, open, 'hello', sealed),
      () => say(asha, open, null, { ...sealed, p_ciphertext: 'hello' }),
      () =>
        say(asha, open, null, { ...sealed, p_attachments: [{ url: 'https://halu.test/cat.png' }] }),
      () => asha.call('space_edit_message', edit),
      () => addFile(asha, id),
      () => addFile(asha, id, { p_sealed: SEALED }),
      () =>
        asha.call('space_rename_file', { p_file: folder.id, p_name: 'hello', p_sealed: SEALED }),
    ])
      await expect(attempt(), String(attempt)).rejects.toThrow(ONLY_SEALED);
  });

  test('keeps its first key, which only devices that have it can share, once and only with members', async () => {
    const [asha, bela, chand, stranger] = await senders(
      backend,
      'asha',
      'bela',
      'chand',
      'stranger',
    );
    const { id } = await makeSpace(asha, 'private', bela, chand);
    await expect(put(stranger, id, true, 's', stranger)).rejects.toThrow('Space not found');
    // Bela offers a new key without an envelope for her own device. This is refused and must leave
    // no key behind, because Asha's call after it still has to count as the first.
    await expect(put(bela, id, true, 'x', asha)).rejects.toThrow('Waiting');
    // The stranger is listed as a receiver but isn't a member, so this envelope is dropped without
    // an error. Chand is left out and has to wait for somebody who has the key.
    await put(asha, id, true, 'a', asha, bela, stranger);
    // Bela has created another key at the same moment. It is ignored, because Asha's was first.
    await put(bela, id, true, 'b', asha, bela, chand);
    await expect(put(chand, id, false, 'c', chand)).rejects.toThrow('Waiting');
    expect(await stateOf(chand, id)).toMatchObject({
      isMade: true,
      lacking: [{ deviceId: chand.deviceId }],
    });
    // Bela has received the key from Asha, so she may pass it on. Asha already has an envelope and
    // keeps the one with a, while Chand gets his first one, with d.
    await put(bela, id, false, 'd', asha, chand);
    expect(await Promise.all([asha, bela, chand, stranger].map(lettersOf))).toEqual([
      ['a'],
      ['a'],
      ['d'],
      [],
    ]);

    // Removing a member deletes their envelope, but doesn't replace the key: the others stay at
    // version 1.
    await asha.call('space_kick_member', { p_space: id, p_user: chand.id, p_reason: null });
    expect(await lettersOf(chand)).toEqual([]);
    expect(await stateOf(asha, id)).toMatchObject({ keyVersion: 1 });
  });
});

describe('files', () => {
  // Runs the cleaning job, then lists the names of the files that are still stored for this space.
  // Files may disappear some time after the job has returned, so the tests poll this function and
  // thereby repeat the job.
  const stored = async (space: string) => {
    await runJob(backend, 'files of spaces that nothing shows');
    const rows = await sql<{ name: string }>(
      `select storage.filename(name) as name from storage.objects where name like $1 || '%' order by 1`,
      [space],
    );
    return rows.map(({ name }) => name);
  };

  test("can be changed by their uploader and by moderators, and a folder can't be moved into itself", async () => {
    const [owner, asha, bela] = await senders(backend, 'owner', 'asha', 'bela');
    const { id } = await makeSpace(owner, 'community', asha, bela);
    // A folder in another space, which must not be accepted as a destination although Asha owns
    // it.
    const elsewhere = await addFile(asha, (await makeSpace(asha)).id);
    const top = await addFile(asha, id);
    const inner = await addFile(asha, id, { p_parent: top.id });
    // Bela's file lies two levels deep in folders that belong to Asha. This is why Asha can
    // neither move the file nor remove the outer folder.
    const file = await addFile(bela, id, { p_parent: inner.id, p_url: 'https://halu.test/a' });
    const move = (who: Sender, { id: p_file }: typeof top, { id: p_parent }: typeof top) =>
      who.call('space_move_file', { p_file, p_parent });
    // Moving the outer folder into the inner one would form a circle, and is refused even for the
    // owner. A file isn't accepted as a parent. The last attempt uses the id of the space, which
    // belongs to no file.
    for (const [attempt, sentence] of [
      [() => move(asha, top, top), 'A folder can’t be moved into itself.'],
      [() => move(owner, top, inner), 'A folder can’t be moved into itself.'],
      [() => move(asha, inner, elsewhere), 'This folder is no longer there.'],
      [() => addFile(asha, id, { p_parent: file.id }), 'This folder is no longer there.'],
      [() => move(asha, file, top), 'You need the Manage Messages permission.'],
      [
        () => asha.call('space_remove_file', { p_file: top.id }),
        'This folder holds files of other members.',
      ],
      [() => move(asha, { ...top, id }, elsewhere), 'This file is no longer available.'],
    ] as const)
      await expect(attempt(), String(attempt)).rejects.toThrow(sentence);
    // As the uploader, Bela may move her file into Asha's folder. The owner may then remove that
    // folder with everything in it, although Asha was refused, so the list ends up empty.
    await move(bela, file, top);
    await owner.call('space_remove_file', { p_file: top.id });
    expect(await asha.call('space_list_files', { p_space: id })).toEqual([]);
  });

  test('files are deleted with their space, or once their uploader no longer uses them, even if others link to them', async () => {
    const [asha, bela] = await senders(backend, 'asha', 'bela');
    const { id, open } = await makeSpace(asha, 'community', bela);
    const names = ['named', 'deleted', 'shared', 'forwarded', 'unused'];
    const [named, deleted, shared, forwarded] = await Promise.all(
      names.map((name) => upload(asha, `${id}/${name}`)),
    );
    // Sends a message and returns its id as a parameter object, which fits directly into the calls
    // that delete it or share its files.
    const send = async (who: Sender, url?: string) => ({
      p_message: (await say(who, open, '', { p_attachments: [{ url }] })).id,
    });
    // Bela only links to a file that Asha has uploaded, once in a message and once in the file
    // list. Removing both of her links must not delete Asha's file.
    await bela.call('space_delete_message', await send(bela, named));
    await bela.call('space_remove_file', {
      p_file: (await addFile(bela, id, { p_url: named })).id,
    });
    await asha.call('space_share_files', {
      ...(await send(asha, shared)),
      p_files: [{ url: shared, name: 'a' }],
    });
    // Bela's entry is already gone, so the list holds just the shared file. After its entry is
    // removed, Asha's message still shows the file, and it must stay.
    const [entry] = await asha.call('space_list_files', { p_space: id });
    await asha.call('space_remove_file', { p_file: entry.id });
    // Bela's message keeps linking to this file after Asha deletes her own. The file is still
    // deleted, because only the use by its uploader counts.
    await send(bela, forwarded);
    for (const url of [forwarded, deleted])
      await asha.call('space_delete_message', await send(asha, url));
    // The unused file was never sent or listed, and this job leaves such files alone. The deleted
    // and the forwarded one are gone.
    await expect.poll(() => stored(id)).toEqual(['named', 'shared', 'unused']);

    await asha.call('space_delete', { p_space: id });
    await expect.poll(() => stored(id)).toEqual([]);
  });

  test('are deleted after a month if they were never sent, and within minutes if larger than announced', async () => {
    const [asha, bela] = await senders(backend, 'asha', 'bela');
    const { id, open } = await makeSpace(asha, 'community', bela);
    const names = ['forgotten', 'icon', 'listed', 'sent'];
    // The first name is skipped, because nothing will ever refer to that file. The other three are
    // each used in a different way: as the icon, in the file list and in a message.
    const [, icon, listed, sent] = await Promise.all(
      names.map((name) => upload(asha, `${id}/${name}`)),
    );
    await sql('update public.spaces set icon_url = $2 where id = $1', [id, icon]);
    await addFile(asha, id, { p_url: listed });
    await say(asha, open, '', { p_attachments: [{ url: sent }] });
    // Makes the four uploads older than a month. The file uploaded after this line stays recent,
    // so it must survive although nothing uses it yet.
    await sql(`update public.space_uploads set created_at = now() - interval '31 days' where true`);
    await upload(asha, `${id}/waiting`);
    await runJob(backend, 'files of spaces that were never sent');
    const kept = ['icon', 'listed', 'sent', 'waiting'];
    await expect.poll(() => stored(id)).toEqual(kept);

    const p_name = `${id}/large`;
    // Announces 1 byte, but the upload below has 5. The file is also sent in a message, so being
    // in use must not protect it from the job.
    await bela.call('space_begin_upload', { p_name, p_size: 1 });
    const bucket = bela.client.storage.from('space-media');
    await bucket.upload(p_name, 'bytes');
    const { publicUrl: url } = bucket.getPublicUrl(p_name).data;
    await say(bela, open, '', { p_attachments: [{ url }] });
    // Announcing a smaller size for somebody else's file doesn't delete it.
    await bela.call('space_begin_upload', { p_name: `${id}/sent`, p_size: 1 });
    await runJob(backend, 'files of spaces larger than announced');
    await expect.poll(() => stored(id)).toEqual(kept);
  });
});
