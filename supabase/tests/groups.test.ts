/*
 * Tests the rules of groups: who can change them, how people join and leave, who owns them next,
 * and what members and others can read. Short helpers call the procedures as a given person, and
 * fill in the parameters that a test does not care about. `sql` acts as the owner of the database,
 * to look behind the procedures or to set up states that would take too long otherwise. `atOnce`
 * holds a lock on the group so that several calls really compete, which the tests of limits,
 * ownership and approvals rely on.
 */
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { crowd, rightsOn, runJob, type Sender, senders, untilWaiting } from './sender.fixture.ts';

const backend = await ownBackend();
const sql = <Row>(text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query<Row>(text, values));

const PHOTO = 'data:image/jpeg;base64,/9j/4AAQSkZJRg==';

/** Calls a procedure on a group. */
const change = (who: Sender, procedure: string, group: string, parameters: object = {}) =>
  who.call(procedure, { p_conversation_id: group, ...parameters });
const remove = (who: Sender, group: string, { id }: Sender) =>
  change(who, 'remove_group_member', group, { p_user_id: id });
/**
 * Resolves if the procedure accepts the change and rejects otherwise, like the other helpers that
 * use `change`. Tests can therefore treat a refusal as a rejected promise.
 */
const setRole = (who: Sender, group: string, { id }: Sender, p_role: string) =>
  change(who, 'set_group_member_role', group, { p_user_id: id, p_role });
const add = (who: Sender, group: string, ...people: { id: string }[]) =>
  change(who, 'add_group_members', group, { p_member_ids: people.map(({ id }) => id) });
const handOver = (who: Sender, group: string, { id }: Sender) =>
  change(who, 'transfer_group_ownership', group, { p_new_owner_id: id });
/**
 * Null leaves a value as it is, while an empty text is a change: `p_description: ''` removes the
 * description. `info` is spread last so that it replaces these defaults.
 */
const updateInfo = (who: Sender, group: string, info: object) =>
  change(who, 'update_group_info', group, {
    p_name: null,
    p_description: null,
    p_avatar_data: null,
    p_clear_avatar: false,
    ...info,
  });
/**
 * As in `updateInfo`, null means no change, so a test can name one setting without touching the
 * others.
 */
const setPermissions = (who: Sender, group: string, permissions: object) =>
  change(who, 'set_group_permissions', group, {
    p_only_admins_send: null,
    p_only_admins_edit_info: null,
    p_join_approval_required: null,
    ...permissions,
  });

/**
 * The id is for admins, who revoke a link with it. The token is what people need to preview the
 * link or join.
 */
interface Invite {
  id: string;
  token: string;
}
/**
 * By default a link does not expire, has no limit of uses and needs no approval of its own.
 */
const invite = (who: Sender, group: string, options: object = {}): Promise<Invite> =>
  change(who, 'create_group_invite', group, {
    p_expires_at: null,
    p_max_uses: null,
    p_requires_approval: false,
    ...options,
  });
const preview = (who: Sender, { token }: { token: string }) =>
  who.call('preview_group_invite', { p_token: token });
/**
 * A link that cannot be used gives a `status` and not an error, and an unknown token gives null.
 * Awaiting this call therefore does not prove that the person has joined.
 */
const join = (who: Sender, { token }: { token: string }) =>
  who.call('join_group_via_invite', { p_token: token });

/**
 * Gives the role of each current member by user id. It reads the table directly, so that the
 * result does not depend on what some caller may see. Rows with `left_at` belong to people who are
 * gone.
 */
async function roles(group: string) {
  const rows = await sql<{ role: string; user_id: string }>(
    `select user_id, role from public.conversation_members
     where conversation_id = $1 and left_at is null`,
    [group],
  );
  return Object.fromEntries(rows.map(({ user_id, role }) => [user_id, role]));
}

/** Starts all calls before any of them can continue. */
async function atOnce(group: string, ...calls: (() => Promise<unknown>)[]) {
  const { answers } = await backend.database.asOwner(async (query) => {
    // Locks the row of the group. Calls that need this lock stop there until the function ends.
    await query('select from public.conversations where id = $1 for update', [group]);
    const begun = Promise.allSettled(calls.map((call) => call()));
    // Without this, the lock could be released before the last call has reached it, and the calls
    // would run one after the other.
    await untilWaiting(backend, calls.length);
    // The promise is wrapped in an object on purpose. An async function that returns a bare
    // promise waits for it, but these calls cannot finish before the lock is released, so both
    // sides would wait forever.
    return { answers: begun };
  });
  return answers;
}

/**
 * Returns the sorted statuses, because it is not fixed who comes first. A call that throws appears
 * as `false`.
 */
const joinAtOnce = async (group: string, link: Invite, ...people: Sender[]) => {
  const joins = people.map((who) => async () => (await join(who, link)).status);
  const answers = await atOnce(group, ...joins);
  return answers.map((answer) => answer.status === 'fulfilled' && answer.value).sort();
};

test('people who block somebody leave the groups that this person created for only the two of them', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  // The stranger tries to create 110 groups with Bela, of which 100 succeed.
  const flood = Array.from({ length: 110 }, () => stranger.startsGroup(bela));
  const made = (await Promise.allSettled(flood)).filter(({ status }) => status === 'fulfilled');
  expect(made).toHaveLength(100);
  // Clears the used allowance, since otherwise the stranger could not create the groups that
  // follow.
  await sql('delete from public.allowances where user_id = $1', [stranger.id]);

  // Bela is in a call of such a group when she blocks the stranger. The end of the test checks
  // that this also ended her part in the call.
  const call = { p_call_type: 'voice', p_device_id: bela.deviceId };
  const p_call_id = await change(bela, 'start_group_call', await stranger.startsGroup(bela), call);
  await bela.call('join_group_call', { p_call_id, p_device_id: bela.deviceId });
  // The next groups are harder cases of the same rule: Bela owns one although she did not create
  // it, was removed from another, and a third is linked to a community.
  const handedOver = await stranger.startsGroup(bela);
  await handOver(stranger, handedOver, bela);
  await change(stranger, 'leave_group', handedOver);
  await remove(stranger, await stranger.startsGroup(bela), bela);
  const names = { p_name: 'Town', p_description: null };
  const p_community_id = await stranger.call('create_community', names);
  const linked = await stranger.startsGroup(bela);
  await change(stranger, 'link_group_to_community', linked, { p_community_id });
  // The community has a conversation for announcements, whose id is only in the table. It is
  // handed over to Bela as well, and must not keep her in it.
  const [{ announcements_id = '' } = {}] = await sql<{ announcements_id: string }>(
    'select announcements_id from public.communities where id = $1',
    [p_community_id],
  );
  await handOver(stranger, announcements_id, bela);

  // From here on the groups are to stay: Bela has written in the first, and the others have a
  // third person, another creator or are a direct chat.
  const talked = await stranger.startsGroup(bela);
  await bela.writes(talked);
  const kept = [
    talked,
    await stranger.startsGroup(bela, asha),
    await bela.startsGroup(stranger),
    await asha.startsGroup(bela),
    await stranger.startsChat(bela),
  ];
  const heard = await bela.hears(`user:${bela.id}`);
  await bela.client.from('blocks').insert({ blocked_user_id: stranger.id }).throwOnError();
  // `conversation_stays` is checked too, so that no trace remains of groups that she had already
  // left or been removed from.
  for (const table of ['conversation_members', 'conversation_stays']) {
    const left = `select conversation_id as id from public.${table} where user_id = $1`;
    const ids = (await sql<{ id: string }>(left, [bela.id])).map(({ id }) => id);
    expect(ids.sort()).toEqual(kept.sort());
  }
  await expect.poll(() => heard).toContainEqual(['chats.changed', {}]);
  const here = 'select left_at from public.call_participants where user_id = $1';
  expect(await sql(here, [bela.id])).toEqual([{ left_at: expect.any(Date) }]);
});

test('only people with the right role can change a group', async () => {
  const names = ['owner', 'admin', 'member', 'removed', 'stranger'];
  const people = await senders(backend, ...names);
  const [owner, admin, member, removed] = people as [Sender, Sender, Sender, Sender];
  const [secondAdmin, friend] = await senders(backend, 'second', 'friend');
  // Makes a new group for each attempt, because a successful change, such as a deletion, would
  // spoil the next one. `removed` was a member before, and `stranger` is never added.
  const newGroup = async () => {
    const group = await owner.startsGroup(admin, secondAdmin, member, removed);
    await setRole(owner, group, admin, 'admin');
    await setRole(owner, group, secondAdmin, 'admin');
    await remove(owner, group, removed);
    return group;
  };

  type Change = (who: Sender, group: string) => unknown;
  // Creates a request to join first, since there has to be something to answer. The owner makes
  // the link and `friend` asks, so that only the last call depends on `who`.
  const answer =
    (procedure: string): Change =>
    async (who, group) => {
      const link = await invite(owner, group, { p_requires_approval: true });
      const { request_id: p_request_id } = await join(friend, link);
      return who.call(procedure, { p_request_id });
    };
  // Each entry names the people who succeed, in the order of `names`. An empty text means that
  // even the owner is refused: nobody can demote the owner or give the role `owner` directly.
  const changes: [string, Change][] = [
    ['owner admin', (who, group) => updateInfo(who, group, { p_name: 'Climbers' })],
    ['owner admin', (who, group) => setPermissions(who, group, { p_only_admins_send: true })],
    ['owner admin', (who, group) => add(who, group, friend)],
    ['owner admin', (who, group) => remove(who, group, secondAdmin)],
    ['owner', (who, group) => remove(who, group, owner)], // The owner leaves.
    ['owner admin', (who, group) => setRole(who, group, member, 'admin')],
    ['owner', (who, group) => setRole(who, group, secondAdmin, 'member')],
    ['', (who, group) => setRole(who, group, owner, 'member')],
    ['', (who, group) => setRole(who, group, member, 'owner')],
    ['owner', (who, group) => handOver(who, group, member)],
    ['owner', (who, group) => change(who, 'delete_group', group)],
    ['owner admin', invite],
    [
      'owner admin',
      async (who, group) =>
        who.call('revoke_group_invite', { p_invite_id: (await invite(owner, group)).id }),
    ],
    ['owner admin', answer('approve_group_join_request')],
    ['owner admin', answer('deny_group_join_request')],
  ];
  for (const [allowed, make] of changes) {
    // The five attempts can run in parallel because each has its own group.
    const attempts = people.map(async (who) => make(who, await newGroup()));
    const results = await Promise.allSettled(attempts);
    const successful = names.filter((_, n) => results[n]?.status === 'fulfilled');
    // The source of the function is the message, because the changes have no names of their own.
    expect(successful.join(' '), String(make)).toBe(allowed);
  }
});

test('only members can read data of a group, and nobody can change it without its procedures', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  const group = await asha.startsGroup(bela);
  // Leaves a link and an open request behind, so that each of the four tables has a row that could
  // be read.
  await join(stranger, await invite(asha, group, { p_requires_approval: true }));
  // Lists who receives at least one row. An error and an empty answer both count as not reading.
  const readers = async (table: string) => {
    const found: string[] = [];
    for (const [name, who] of Object.entries({ asha, bela, stranger })) {
      const { data } = await who.client.from(table).select().eq('conversation_id', group);
      if (data?.length) found.push(name);
    }
    return found;
  };
  expect(await readers('group_settings')).toEqual(['asha', 'bela']);
  expect(await readers('group_events')).toEqual(['asha', 'bela']);
  expect(await readers('group_join_requests')).toEqual(['asha']);
  // Not even the owner reads this table directly. Links are listed by a procedure, which gives a
  // plain member an empty list and not an error.
  expect(await readers('group_invites')).toEqual([]);
  expect(await change(asha, 'list_group_invites', group)).toHaveLength(1);
  expect(await change(bela, 'list_group_invites', group)).toEqual([]);

  for (const table of ['group_settings', 'group_events', 'group_join_requests', 'group_invites']) {
    const rows = () => asha.client.from(table);
    const ofGroup = { conversation_id: group };
    // The update writes the value that is already there, so an error can only come from the
    // missing privilege and not from the data.
    for (const { error } of [
      await rows().insert(ofGroup),
      await rows().update(ofGroup).match(ofGroup),
      await rows().delete().match(ofGroup),
    ])
      expect(error?.code, table).toBe('42501');
  }

  const topic = `group:${group}`;
  // Members may listen to the topic but not send to it, so they cannot make up events for each
  // other.
  expect(await rightsOn(backend, bela, topic)).toEqual({ receives: ['broadcast'], sends: [] });
  expect(await rightsOn(backend, stranger, topic)).toEqual({ receives: [], sends: [] });
});

test('the events of a group show members who did what while they were there', async () => {
  const [asha, bela, chandra, dev] = await senders(backend, 'asha', 'bela', 'chandra', 'dev');
  // Maps ids back to short names, which makes the expected history below readable.
  const names = new Map(Object.entries({ asha, bela, chandra, dev }).map(([n, { id }]) => [id, n]));
  const inbox = await chandra.hears(`user:${chandra.id}`);
  const group = await asha.startsGroup(bela);
  const heard = await bela.hears(`group:${group}`);

  // Bela is already a member, so this call leads to one event, for Chandra.
  await add(asha, group, chandra, bela);
  await setRole(asha, group, chandra, 'admin');
  // Repeats the promotion, which changes nothing and must not appear in the history.
  await setRole(asha, group, chandra, 'admin');
  await remove(chandra, group, bela);
  await join(bela, await invite(chandra, group));
  await join(dev, await invite(chandra, group, { p_requires_approval: true }));
  const { data: requests } = await chandra.client.from('group_join_requests').select();
  await chandra.call('approve_group_join_request', { p_request_id: requests?.[0].id });
  await setRole(chandra, group, chandra, 'member');
  // The name is stored without the spaces around it. The next call sends the same values again, so
  // it adds no event.
  await updateInfo(asha, group, {
    p_name: ' Climbers ',
    p_description: 'Rocks',
    p_avatar_data: PHOTO,
  });
  await updateInfo(asha, group, {
    p_name: 'Climbers',
    p_description: 'Rocks',
    p_avatar_data: PHOTO,
  });
  // The name is null here and stays, so there are events for the description and the photo but not
  // for the name.
  await updateInfo(asha, group, { p_description: '', p_clear_avatar: true });
  await setPermissions(asha, group, { p_only_admins_send: true, p_join_approval_required: true });
  // Changes nothing but the approval for joining. The event does not say which setting it was, so
  // its line is just `asha settings_changed`.
  await setPermissions(asha, group, { p_only_admins_send: true, p_join_approval_required: false });
  await handOver(asha, group, bela);
  // Bela has just become the owner, so her leaving gives two events: that she left, and that Asha
  // is the owner again.
  await change(bela, 'leave_group', group);
  await change(asha, 'delete_group', group);

  const history = async ({ client }: Sender) => {
    // Both `actor` and `target` refer to `profiles`, so the query has to name the foreign key for
    // each of them.
    const { data } = await client
      .from('group_events')
      .select(`id, event_type, details, actor:profiles!group_events_actor_id_fkey(id),
        target:profiles!group_events_target_id_fkey(id)`)
      .eq('conversation_id', group)
      .order('created_at')
      .overrideTypes<Event[], { merge: false }>()
      .throwOnError();
    return data;
  };
  // Turns each event into a line: who, what, whom, then the details. Missing people become
  // `undefined` and are dropped, while a detail that is `false` stays.
  const told = (await history(asha)).map(({ event_type, details, actor, target }) =>
    [
      names.get(actor?.id ?? ''),
      event_type,
      names.get(target?.id ?? ''),
      ...Object.entries(details).flat(),
    ]
      .filter((word) => word !== undefined)
      .join(' '),
  );
  expect(told).toEqual([
    'asha created',
    'asha added chandra',
    'asha promoted chandra',
    'chandra removed bela',
    'bela joined bela via invite',
    'chandra added dev via request',
    'chandra demoted chandra',
    'asha renamed name Climbers',
    'asha description_changed',
    'asha avatar_changed removed false',
    'asha description_changed',
    'asha avatar_changed removed true',
    'asha settings_changed only_admins_send true',
    'asha settings_changed',
    'asha owner_changed bela',
    'bela left bela',
    'bela owner_changed asha',
    'asha settings_changed deleted true',
  ]);
  // Dev came with the sixth event, so his history starts at index 5 with the approval of his
  // request.
  expect((await history(dev)).map(({ event_type }) => event_type)).toEqual(
    (await history(asha)).slice(5).map(({ event_type }) => event_type),
  );
  // Bela can read the events until she left, because removed members have to find out about their
  // removal.
  expect((await history(bela)).map(({ id }) => id)).toEqual(
    (await history(asha)).slice(0, 16).map(({ id }) => id),
  );
  await expect.poll(() => heard.length).toBeGreaterThan(3);
  const [, , removal] = await history(asha);
  expect(heard).toContainEqual(['group.event', expect.objectContaining({ id: removal?.id })]);
  // Chandra was listening before the group existed. Her first event came when she was added.
  expect(inbox[0]).toMatchObject(['chats.changed', {}]);
});

test('a message cannot hide a group event by using the same id', async () => {
  const [asha, bela, spy] = await senders(backend, 'asha', 'bela', 'spy');
  const group = await asha.startsGroup(bela);
  await add(asha, group, spy);
  const { data } = await asha.client.from('group_events').select('id').eq('target_id', spy.id);
  // `data[0]` contains just the id of the event that Spy was added, so the message is sent with
  // this id.
  await expect(asha.writes(group, data?.[0])).rejects.toThrow('This id is taken.');
});

test('new members do not see people who had already left the group', async () => {
  const [asha, before, after, guest] = await senders(backend, 'asha', 'before', 'after', 'guest');
  const group = await asha.startsGroup(before, after);
  // One person leaves before the guest joins and one afterwards. The guest knows only the second,
  // while Asha knows both.
  await change(before, 'leave_group', group);
  await join(guest, await invite(asha, group));
  await change(after, 'leave_group', group);
  const known = async ({ client }: Sender) => {
    const { data } = await client.from('profiles').select('display_name').order('display_name');
    return data?.map(({ display_name }) => display_name).join(' ');
  };
  expect(await known(guest)).toBe('after asha guest');
  expect(await known(asha)).toBe('after asha before guest');
});

test('admins always see all working invite links, because a group has at most 100', async () => {
  const [asha] = await senders(backend, 'asha');
  const group = await asha.startsGroup();
  const first = await invite(asha, group);
  // Adds 99 working links and 1,101 revoked ones. Together with `first`, this makes exactly 100
  // that work.
  await sql(
    `insert into public.group_invites (conversation_id, requires_approval, revoked_at)
     select $1, false, case when n > 99 then now() end from generate_series(1, 1200) n`,
    [group],
  );
  const listed: Invite[] = await change(asha, 'list_group_invites', group);
  // The 110 entries are the 100 working links and 10 others. `first` is the oldest and comes last,
  // so it would be the first to go if the list were cut off by age.
  expect([listed.length, listed.at(-1)?.id]).toEqual([110, first.id]);
  await expect(invite(asha, group)).rejects.toThrow('at most 100 invite links');
  // Revoking one link makes room for exactly one more.
  await asha.call('revoke_group_invite', { p_invite_id: first.id });
  await invite(asha, group);
});

test('a group has an owner, a name and up to 256 people', async () => {
  const [asha, bela, chandra, dev] = await senders(backend, 'asha', 'bela', 'chandra', 'dev');
  // Naming somebody twice, or the creator, is no error and does not change their role.
  const group = await asha.startsGroup(bela, bela, asha);
  expect(await roles(group)).toEqual({ [asha.id]: 'owner', [bela.id]: 'member' });
  const { data } = await bela.client.from('conversations').select('group_name').eq('id', group);
  expect(data).toEqual([{ group_name: 'Hikers' }]);
  // Tests an empty name, one of white space alone, and one that is a single character too long.
  for (const p_name of ['', ' \n', 'x'.repeat(65)]) {
    const create = asha.call('create_group_conversation', { p_name, p_member_ids: [] });
    await expect(create).rejects.toThrow('1 to 64 characters');
    await expect(updateInfo(asha, group, { p_name })).rejects.toThrow('1 to 64 characters');
  }

  // Makes 255 people. Two more would be 257, so the next call is refused as a whole and adds
  // nobody.
  await add(asha, group, ...(await crowd(backend, 253)));
  await expect(add(asha, group, ...(await crowd(backend, 2)))).rejects.toThrow(
    'at most 256 people',
  );
  const link = await invite(asha, group);
  // One place is left for two people. If the size were checked before the lock is taken, both
  // could join.
  expect(await joinAtOnce(group, link, chandra, dev)).toEqual(['group_full', 'joined']);
  expect(Object.keys(await roles(group))).toHaveLength(256);
});

test('a group has one owner even if several people leave at once, and ends with its last member', async () => {
  const [asha, bela, chandra, dev] = await senders(backend, 'asha', 'bela', 'chandra', 'dev');
  const leave = (who: Sender, group: string) => change(who, 'leave_group', group);
  const first = await asha.startsGroup(bela);
  // The people are added one by one, which fixes the order in which they joined.
  await add(asha, first, chandra);
  await add(asha, first, dev);
  await setRole(asha, first, chandra, 'admin');
  const link = await invite(asha, first);
  // Asha leaves twice. Her second call finds nothing to do and adds no event, so there are 2
  // events for 3 calls.
  await atOnce(first, ...[asha, asha, chandra].map((who) => () => leave(who, first)));
  // The only other admin leaves at the same moment, so the ownership must not end with her. It
  // goes to Bela, who joined before Dev.
  expect(await roles(first)).toEqual({ [bela.id]: 'owner', [dev.id]: 'member' });
  const left = { conversation_id: first, event_type: 'left' };
  expect((await bela.client.from('group_events').select().match(left)).data).toHaveLength(2);
  await atOnce(
    first,
    () => leave(dev, first),
    () => leave(bela, first),
  );
  expect(await join(asha, link)).toMatchObject({ status: 'invalid' });
  // The group stays in the table until this job runs, although its link has already stopped
  // working.
  await runJob(backend, 'ended conversations');
  expect(await sql('select from public.conversations where id = $1', [first])).toEqual([]);
  // Leaving a group that is gone is no error, so an app can repeat the call.
  await leave(bela, first);

  const group = await asha.startsGroup(bela);
  await add(asha, group, chandra);
  await setRole(asha, group, chandra, 'admin');
  // Deleting the account has to hand the group over as well. Chandra is an admin, so she comes
  // before Bela, who joined earlier.
  await sql('delete from auth.users where id = $1', [asha.id]);
  expect(await roles(group)).toEqual({ [chandra.id]: 'owner', [bela.id]: 'member' });
  await expect(leave(bela, await bela.startsChat(chandra))).rejects.toThrow('Only groups');
});

test('when the owner leaves, a person becomes the owner before a bot that is an admin and joined earlier', async () => {
  const [asha, bela, bot] = await senders(backend, 'asha', 'bela', 'bot');
  await sql(`insert into public.bots (user_id, owner_id, name) values ($1, $2, 'Bot')`, [
    bot.id,
    bela.id,
  ]);
  const group = await asha.startsGroup(bot);
  await setRole(asha, group, bot, 'admin');
  await add(asha, group, bela);
  await change(asha, 'leave_group', group);
  // The bot wins by role and by time, but Bela becomes the owner. The bot keeps its role.
  expect(await roles(group)).toEqual({ [bela.id]: 'owner', [bot.id]: 'admin' });
});

test('an account can be deleted while one of its groups is being changed', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const group = await asha.startsGroup(bela);
  let ending: Promise<unknown> | undefined;
  await backend.database.asCaller(asha.claims, async (query) => {
    // Adds nobody. The call is here for the lock on the group, which this transaction then holds.
    await query('select public.add_group_members($1, $2)', [group, []]);
    // Not awaited here, because the deletion can only go on after this transaction has ended.
    ending = sql('delete from auth.users where id = $1', [bela.id]);
    await untilWaiting(backend, 1);
    // Changes the member who is being deleted. If the deletion already held the lock on that row
    // while waiting for the group, the two would block each other and PostgreSQL would abort one
    // of them.
    await query(`select public.set_group_member_role($1, $2, 'admin')`, [group, bela.id]);
  });
  await ending;
  expect(await roles(group)).toEqual({ [asha.id]: 'owner' });
});

test('of two admins who remove each other at the same moment, one stays', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const group = await asha.startsGroup(bela, chandra);
  await setRole(asha, group, bela, 'admin');
  await setRole(asha, group, chandra, 'admin');
  await atOnce(
    group,
    () => remove(bela, group, chandra),
    () => remove(chandra, group, bela),
  );
  // Asha and one of the two admins remain. The second removal fails, because its caller is no
  // longer in the group when it gets the lock.
  expect(Object.keys(await roles(group))).toHaveLength(2);
});

test('members can read a deleted group until they leave it, and nobody can write in it or change it', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const group = await asha.startsGroup(bela);
  await asha.writes(group);
  const link = await invite(asha, group);
  await change(asha, 'delete_group', group);

  for (const message_type of ['text', 'reaction', 'control'])
    await expect(asha.writes(group, { message_type })).rejects.toThrow('has been deleted');
  await expect(add(asha, group, bela)).rejects.toThrow('has been deleted');
  // The link still leads a member to the deleted group. After Bela has left, the same link is
  // invalid for her.
  expect(await preview(bela, link)).toMatchObject({ status: 'valid', is_member: true });
  expect(await bela.reads(group)).toEqual(['sealed']);
  await change(bela, 'leave_group', group);
  expect(await bela.reads(group)).toEqual([]);
  expect(await join(bela, link)).toMatchObject({ status: 'invalid', conversation_id: null });
});

test('members can change the name, description and photo of a group if its admins allow it', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const group = await asha.startsGroup(bela);
  // A new group lets only admins edit this, as the test of roles shows, so the setting is turned
  // off first.
  await setPermissions(asha, group, { p_only_admins_edit_info: false });
  await updateInfo(bela, group, { p_name: 'Climbers', p_avatar_data: PHOTO });

  const jpeg = 'data:image/jpeg;base64,/9j/';
  // These are a link to another server, another type, content that does not fit its type,
  // characters outside Base64, a line break at the end, and one character too many.
  for (const p_avatar_data of [
    'https://example.org/who-looks.jpg',
    'data:image/svg+xml;base64,PHN2Zz4=',
    'data:image/jpeg;base64,PHN2Zz4=',
    `${jpeg}A"><script>`,
    `${jpeg}AAAA\n`,
    jpeg.padEnd(131_073, 'A'),
  ])
    await expect(updateInfo(bela, group, { p_avatar_data })).rejects.toThrow('Only photos');
  // The limit of 131,072 characters applies to the whole text including its prefix, and this
  // length is still accepted.
  await updateInfo(bela, group, { p_avatar_data: jpeg.padEnd(131_072, 'A') });
  const description = updateInfo(bela, group, { p_description: 'x'.repeat(513) });
  await expect(description).rejects.toThrow('up to 512 characters');

  const chat = await asha.startsChat(bela);
  // A direct chat has no admins, so even the person who started it cannot give it a name.
  await expect(updateInfo(asha, chat, { p_name: 'Us' })).rejects.toThrow('Only admins');
});

test('an invite shows the group only to people who can join with it, and works only for its number of uses', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const group = await asha.startsGroup();
  const [open, revoked] = [await invite(asha, group), await invite(asha, group)];
  expect(open.token).toMatch(/^[A-Za-z0-9_-]{22,64}$/);
  await asha.call('revoke_group_invite', { p_invite_id: revoked.id });
  // Expires at the moment it is made, so it has expired when it is first used.
  const expired = await invite(asha, group, { p_expires_at: new Date().toISOString() });
  const single = await invite(asha, group, { p_max_uses: 1 });

  expect(await preview(bela, open)).toMatchObject({
    status: 'valid',
    conversation_id: group,
    group_name: 'Hikers',
    member_count: 1,
    requires_approval: false,
    is_member: false,
  });
  // The names of the variables are also the expected statuses. `toEqual` allows no other fields,
  // so the answer must not contain the name or the id of the group.
  for (const [status, link] of Object.entries({ revoked, expired })) {
    expect(await preview(bela, link)).toEqual({ status });
    expect(await join(bela, link)).toEqual({ status, conversation_id: null, request_id: null });
  }
  // This token has a valid form but belongs to no link, and gives null instead of a status.
  expect(await preview(bela, { token: 'x'.repeat(22) })).toBeNull();
  expect(await join(bela, { token: 'x'.repeat(22) })).toBeNull();

  expect(await joinAtOnce(group, single, bela, chandra)).toEqual(['full', 'joined']);
  // Either of the two may have got the single use, so the test finds out who it was.
  const member = bela.id in (await roles(group)) ? bela : chandra;
  const again = { status: 'already_member', conversation_id: group, request_id: null };
  // A member who opens the link again is told so, even though it is used up, and no further use is
  // counted.
  expect(await join(member, single)).toEqual(again);
  // The newest link comes first, and `single` was made last.
  const [{ uses }] = await change(asha, 'list_group_invites', group);
  expect(uses).toBe(1);
});

test('if joining needs approval, people wait until the first admin answers', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const group = await asha.startsGroup(bela);
  await setRole(asha, group, bela, 'admin');
  await setPermissions(asha, group, { p_join_approval_required: true });
  const link = await invite(asha, group);
  // The link itself needs no approval. The setting of the group applies to it all the same.
  expect(await preview(chandra, link)).toMatchObject({ requires_approval: true });
  const { status, request_id: p_request_id } = await join(chandra, link);
  expect(status).toBe('requested');
  const again = { status: 'already_requested', request_id: p_request_id };
  // Asking again returns the same request and does not create a second one.
  expect(await join(chandra, link)).toMatchObject(again);

  const [approval, denial] = await atOnce(
    group,
    () => asha.call('approve_group_join_request', { p_request_id }),
    () => bela.call('deny_group_join_request', { p_request_id }),
  );
  // Exactly one of the two answers counts, but not a fixed one, so the membership is compared with
  // the result of the approval.
  expect(approval?.status).not.toBe(denial?.status);
  const isMember = chandra.id in (await roles(group));
  expect(isMember).toBe(approval?.status === 'fulfilled');
  // Chandra has to be outside the group for the second part, in which she makes a new request.
  if (isMember) await change(chandra, 'leave_group', group);

  const { request_id } = await join(chandra, link);
  // Bela is an admin, but the request is not hers. The call gives no error and changes nothing;
  // admins have to deny a request instead.
  await bela.call('cancel_group_join_request', { p_request_id: request_id });
  expect(await preview(chandra, link)).toMatchObject({ has_pending_request: true });
  await chandra.call('cancel_group_join_request', { p_request_id: request_id });
  expect(await preview(chandra, link)).toMatchObject({ has_pending_request: false });
});

test('a link that needs no approval also works for a person whose request to join is pending', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const group = await asha.startsGroup();
  const single = await invite(asha, group, { p_max_uses: 1, p_requires_approval: true });
  const open = await invite(asha, group);
  // The request already takes the only use of the link, so Chandra finds it full although nobody
  // has joined.
  expect(await join(bela, single)).toMatchObject({ status: 'requested' });
  expect(await join(bela, single)).toMatchObject({ status: 'already_requested' });
  expect(await join(chandra, single)).toMatchObject({ status: 'full' });

  // The request is still open, but it does not matter for this link, so the app can offer to join
  // at once.
  expect(await preview(bela, open)).toMatchObject({ has_pending_request: false });
  expect(await join(bela, open)).toMatchObject({ status: 'joined', request_id: null });
});

test('an invite counts each person once, even if they cancel their request or leave and rejoin', async () => {
  const [asha, bela, chandra] = await senders(backend, 'asha', 'bela', 'chandra');
  const group = await asha.startsGroup();
  for (const p_requires_approval of [true, false]) {
    // Allows two uses. Bela goes through it three times, so the link would be full for Chandra if
    // each time counted.
    const link = await invite(asha, group, { p_max_uses: 2, p_requires_approval });
    for (let turn = 0; turn < 3; turn++) {
      // With approval there is a request to cancel. Without it, Bela has joined and has to leave
      // before she can join again.
      const { request_id: p_request_id } = await join(bela, link);
      if (p_request_id) await bela.call('cancel_group_join_request', { p_request_id });
      else await change(bela, 'leave_group', group);
    }
    expect(await preview(chandra, link)).toMatchObject({ status: 'valid' });
  }
});

test('each person can open invites 30 times an hour', async () => {
  const [asha, bela] = await senders(backend, 'asha', 'bela');
  const link = await invite(asha, await asha.startsGroup());
  const statuses = await Promise.all(
    Array.from({ length: 35 }, async () => (await preview(bela, link)).status),
  );
  // The 35 calls run in parallel, so this also shows that none of them is lost from the count.
  expect(statuses.filter((status) => status === 'valid')).toHaveLength(30);
  // Joining and previewing share one allowance, which each person has for themselves: Asha can
  // still open the link.
  expect(await join(bela, link)).toMatchObject({ status: 'rate_limited' });
  expect(await preview(asha, link)).toMatchObject({ status: 'valid' });

  // Makes one of the 30 stored times an hour old, which frees one attempt. The join uses it, and
  // the preview after it is refused again.
  await sql(
    `update public.invite_attempts set latest[30] = now() - interval '1 hour'
    where user_id = $1`,
    [bela.id],
  );
  expect(await join(bela, link)).toMatchObject({ status: 'joined' });
  expect(await preview(bela, link)).toMatchObject({ status: 'rate_limited' });
});

/**
 * A row as `history` selects it. `actor` and `target` are null if there is no such person, for
 * example the target of `created`.
 */
interface Event {
  id: string;
  event_type: string;
  details: object;
  actor: { id: string } | null;
  target: { id: string } | null;
}
