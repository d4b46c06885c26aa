/*
 * Tests the community procedures by calling them as different people and checking what each of
 * them can do or see afterwards. One backend serves all the tests, and each test asks `senders`
 * for its own people and starts its own community. `startCommunity` returns helpers bound to that
 * community, which the tests mix with helpers for ordinary groups. The mix matters because the
 * announcements chat is itself a conversation, so a rule of the community has to hold for the
 * group procedures too. Calls are awaited one by one where a later step builds on an earlier one.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { crowd, type Sender, senders, untilWaiting } from './sender.fixture.ts';

const backend = await ownBackend();

/**
 * Resolves to the id of the new group. The caller isn't put in `p_member_ids`, so
 * `startGroup(asha)` sends an empty list and makes a group with asha alone.
 */
const startGroup = (who: Sender, ...others: { id: string }[]): Promise<string> =>
  who.call('create_group_conversation', {
    p_name: 'Hikers',
    p_member_ids: others.map(({ id }) => id),
  });
/**
 * `parameters` is spread last, so an entry named `p_conversation_id` in it would replace `group`.
 * If the database refuses, the returned promise rejects, and the tests rely on this to check error
 * messages.
 */
const inGroup = (who: Sender, procedure: string, group: string, parameters: object = {}) =>
  who.call(procedure, { p_conversation_id: group, ...parameters });
const add = (who: Sender, group: string, ...people: { id: string }[]) =>
  inGroup(who, 'add_group_members', group, { p_member_ids: people.map(({ id }) => id) });
/**
 * Sends all three settings on each call, with null for those that the caller doesn't name.
 * `permissions` has to be spread after the nulls, or they would overwrite the requested value.
 */
const setPermissions = (who: Sender, group: string, permissions: object) =>
  inGroup(who, 'set_group_permissions', group, {
    p_only_admins_send: null,
    p_only_admins_edit_info: null,
    p_join_approval_required: null,
    ...permissions,
  });
/**
 * Reads the conversation with the person's own client, so the answer depends on which rows the
 * database lets them see. No row gives false, while a failed query throws and can't pass for "not
 * a member".
 */
const isIn = async ({ client }: Sender, group: string) =>
  (await client.from('conversations').select('id').eq('id', group).throwOnError()).data.length > 0;

/**
 * Creates a community and binds its id to the returned helpers, so that a test can't mix up two
 * communities by accident. They all take the acting person first, because the same call is made by
 * people with different rights.
 */
async function startCommunity(owner: Sender) {
  const p_community_id = await owner.call('create_community', {
    p_name: 'Valley',
    p_description: null,
  });
  const call = (who: Sender, procedure: string, parameters: object = {}) =>
    who.call(procedure, { p_community_id, ...parameters });
  // Gives the first row of the details, or undefined if the person gets no row. The tests use
  // undefined as the sign that somebody isn't in the community.
  const seenBy = async (who: Sender) => (await call(who, 'get_community_details'))[0];
  return {
    call,
    seenBy,
    announcements: (await seenBy(owner)).announcements_conversation_id as string,
    link: (who: Sender, group: string) =>
      call(who, 'link_group_to_community', { p_conversation_id: group }),
    join: (who: Sender, group: string) =>
      call(who, 'join_community_group', { p_conversation_id: group }),
  };
}

// Runs a table of actions, each tried by all four people, and compares the names of those who
// succeeded with the names allowed.
test('in a community, people can do only what their role allows, also through the announcements chat', async () => {
  const [stranger, member, admin, owner, other] = await senders(
    backend,
    'stranger',
    'member',
    'admin',
    'owner',
    'other',
  );
  const people = { stranger, member, admin, owner };
  const { call, seenBy, announcements, link, join } = await startCommunity(owner);
  // Adding people to the announcements chat is what makes them members of the community here. The
  // admin comes in this way too and gets the role in the next step.
  await add(owner, announcements, member, admin);
  await call(owner, 'set_community_member_role', { p_user_id: admin.id, p_role: 'admin' });
  const group = await call(owner, 'create_community_group', {
    p_name: 'Cooks',
    p_description: null,
  });
  // Belongs to `other`, but member, admin and owner are in it. This shows that being in a group
  // isn't enough to link it, and that a group which isn't linked can't be joined through the
  // community.
  const foreign = await startGroup(other, member, admin, owner);

  // Puts `other` back into a known role before an attempt, since the previous person may have
  // promoted, dismissed or removed them. The owner does this, so the result of the attempt depends
  // only on the rights of the person who tries. It also needs `add` to accept somebody who is
  // still a member.
  const otherAs = async (p_role: string) => {
    await add(owner, announcements, other);
    await call(owner, 'set_community_member_role', { p_user_id: other.id, p_role });
    return { p_user_id: other.id };
  };
  const members = ['member', 'admin', 'owner'];
  const admins = ['admin', 'owner'];
  // Each case holds a label, the names allowed and the attempt. An attempt fails if it rejects or
  // resolves to exactly false, so reads that may come back empty are turned into a boolean, while
  // a procedure that returns null still counts as a success. The cases share one community and run
  // in order: "link again" needs the group still linked, so it precedes "unlink", and "delete" has
  // to stay last.
  const cases: [string, string[], (who: Sender) => Promise<unknown>][] = [
    ['details', members, async (who) => !!(await seenBy(who))],
    ['groups', members, async (who) => (await call(who, 'get_community_groups')).length > 0],
    ['join', members, async (who) => !!(await join(who, group))],
    ['join a group of others', [], async (who) => !!(await join(who, foreign))],
    ['members', admins, (who) => call(who, 'list_community_members')],
    [
      'edit',
      admins,
      (who) =>
        call(who, 'update_community', {
          p_name: 'Hills',
          p_description: null,
          p_avatar_data: null,
          p_clear_avatar: false,
        }),
    ],
    [
      'a picture that is a drawing',
      [],
      (who) =>
        call(who, 'update_community', {
          p_name: null,
          p_description: null,
          p_avatar_data: 'data:image/svg+xml,<svg/>',
          p_clear_avatar: false,
        }),
    ],
    [
      'new group',
      admins,
      (who) => call(who, 'create_community_group', { p_name: 'x', p_description: null }),
    ],
    ['link own group', admins, async (who) => link(who, await startGroup(who))],
    ['link a group of others', [], (who) => link(who, foreign)],
    ['link again', ['owner'], (who) => link(who, group)],
    [
      'unlink',
      admins,
      (who) => call(who, 'unlink_group_from_community', { p_conversation_id: group }),
    ],
    [
      'unlink announcements',
      [],
      (who) => call(who, 'unlink_group_from_community', { p_conversation_id: announcements }),
    ],
    [
      'promote',
      admins,
      async (who) =>
        call(who, 'set_community_member_role', { ...(await otherAs('member')), p_role: 'admin' }),
    ],
    [
      'dismiss',
      ['owner'],
      async (who) =>
        call(who, 'set_community_member_role', { ...(await otherAs('admin')), p_role: 'member' }),
    ],
    [
      'remove member',
      admins,
      async (who) => call(who, 'remove_community_member', await otherAs('member')),
    ],
    [
      'remove admin',
      ['owner'],
      async (who) => call(who, 'remove_community_member', await otherAs('admin')),
    ],
    [
      'remove admin from the chat',
      ['owner'],
      async (who) => inGroup(who, 'remove_group_member', announcements, await otherAs('admin')),
    ],
    ['remove owner', [], (who) => call(who, 'remove_community_member', { p_user_id: owner.id })],
    [
      'let all post',
      [],
      (who) => setPermissions(who, announcements, { p_only_admins_send: false }),
    ],
    [
      'let all edit',
      [],
      (who) => setPermissions(who, announcements, { p_only_admins_edit_info: false }),
    ],
    ['delete the chat', [], (who) => inGroup(who, 'delete_group', announcements)],
    ['delete', ['owner'], (who) => call(who, 'delete_community')],
  ];
  for (const [what, allowed, attempt] of cases) {
    const could = [];
    // The order of `people` decides the order of `could`, and `toEqual` compares order too, so the
    // allowed names must be listed as member, admin, owner. The owner comes last, so the others
    // try to delete the community while it still exists.
    for (const [name, who] of Object.entries(people))
      if ((await attempt(who).catch(() => false)) !== false) could.push(name);
    expect(could, what).toEqual(allowed);
  }
});

test('a community shares its members and name with its announcements chat, and its groups survive its deletion', async () => {
  const [asha, bela, chitra] = await senders(backend, 'asha', 'bela', 'chitra');
  const { call, seenBy, announcements, link } = await startCommunity(asha);
  const group = await startGroup(asha, bela, chitra);
  // These two are linked only to be deleted and unlinked again, to see that neither is counted
  // afterwards.
  const [deleted, unlinked] = [await startGroup(asha), await startGroup(asha)];
  for (const each of [group, deleted, unlinked]) await link(asha, each);
  await inGroup(asha, 'delete_group', deleted);
  await call(asha, 'unlink_group_from_community', { p_conversation_id: unlinked });
  // Bela and chitra were never added to the community; linking `group` brought them in, which
  // makes 3 with asha. Three groups were linked, one was deleted and one unlinked, so 1 is left,
  // and the announcements chat isn't counted.
  expect(await bela.call('my_communities')).toMatchObject([
    { member_count: 3, group_count: 1, my_role: 'member' },
  ]);

  const info = { p_name: 'Hills', p_description: 'Ours', p_avatar_data: null };
  // Changes the chat through the ordinary group procedure, and the next check reads the new name
  // and description from the community.
  await inGroup(asha, 'update_group_info', announcements, { ...info, p_clear_avatar: false });
  expect(await seenBy(bela)).toMatchObject({ name: 'Hills', description: 'Ours' });

  // The owner is refused on both ways out, through the chat and through the community. Only after
  // the ownership has passed to bela does the same call succeed.
  await expect(inGroup(asha, 'leave_group', announcements)).rejects.toThrow('owner can’t leave');
  await expect(call(asha, 'leave_community')).rejects.toThrow('owner can’t leave');
  await inGroup(asha, 'transfer_group_ownership', announcements, { p_new_owner_id: bela.id });
  await inGroup(asha, 'leave_group', announcements);
  await call(bela, 'remove_community_member', { p_user_id: chitra.id });
  // Asha left through the chat and chitra was removed through the community, and both ways end the
  // membership of the community.
  expect([await seenBy(asha), await seenBy(chitra)]).toEqual([undefined, undefined]);

  await call(bela, 'delete_community');
  expect(await bela.call('my_communities')).toEqual([]);
  await expect(add(bela, announcements, asha)).rejects.toThrow('This group has been deleted.');
  // Asha and chitra were already out of the community before it was deleted, yet they are still in
  // the group, as is bela. Neither leaving nor deleting a community touches membership of its
  // groups.
  for (const who of [asha, bela, chitra]) expect(await isIn(who, group)).toBe(true);
});

// The numbers are chosen around a limit of 256 members, so a change of that limit means new
// numbers here.
test('a group can be linked to a community only if its members fit, and later members join both while there is room', async () => {
  const [asha, bela, chitra, dev] = await senders(backend, 'asha', 'bela', 'chitra', 'dev');
  const { seenBy, link } = await startCommunity(asha);
  // Asha and a crowd of 253 make 254 members. The next group would add three more, as asha is
  // already counted, and 254 + 3 = 257 is refused as a whole.
  await link(asha, await startGroup(asha, ...(await crowd(backend, 253))));
  await expect(link(asha, await startGroup(asha, bela, chitra, dev))).rejects.toThrow('don’t fit');

  // Bela makes 255 members and chitra 256. Dev then finds the community full, but still gets into
  // the group, because a full community must not stop people from joining its groups.
  const group = await startGroup(asha, bela);
  await link(asha, group);
  await add(asha, group, chitra);
  await add(asha, group, dev);
  // The group count of 2 also shows that the refused link left nothing behind.
  expect(await seenBy(chitra)).toMatchObject({ member_count: 256, group_count: 2 });
  expect([await isIn(dev, group), await seenBy(dev)]).toEqual([true, undefined]);
});

test('people who join a group from its community need approval if the group requires it, and its admins see who asks', async () => {
  const [asha, bela, chitra] = await senders(backend, 'asha', 'bela', 'chitra');
  const { call, announcements, link, join } = await startCommunity(asha);
  await add(asha, announcements, bela);
  const group = await startGroup(asha, chitra);
  await link(asha, group);
  await setPermissions(asha, group, { p_join_approval_required: true });
  await inGroup(asha, 'set_group_member_role', group, { p_user_id: chitra.id, p_role: 'admin' });
  // From here on, chitra shares no chat with bela, who asks to join.
  await call(chitra, 'leave_community');

  // Asking twice isn't an error; the second answer only says that a request is already waiting.
  expect([await join(bela, group), await join(bela, group)]).toEqual([
    'requested',
    'already_requested',
  ]);
  expect(await isIn(bela, group)).toBe(false);
  // `single` fails unless there is exactly one row, so this also proves that the second attempt
  // added no request. The name has to be readable although chitra and bela share no chat, or an
  // admin couldn't tell who is asking.
  const { data } = await chitra.client
    .from('group_join_requests')
    .select('id, via, profiles (display_name)')
    .single()
    .throwOnError();
  expect(data).toMatchObject({ via: 'community', profiles: { display_name: 'bela' } });
  await chitra.call('approve_group_join_request', { p_request_id: data.id });
  expect(await join(bela, group)).toBe('already_member');

  // Approval counts for one stay only: after leaving, bela has to ask again. Once the group stops
  // requiring approval, she joins at once, although her last request was never answered.
  await inGroup(bela, 'leave_group', group);
  expect(await join(bela, group)).toBe('requested');
  await setPermissions(asha, group, { p_join_approval_required: false });
  expect(await join(bela, group)).toBe('joined');
});

test('a community undoes neither a block nor a removal, and people who left it stay out', async () => {
  const people = await senders(backend, 'asha', 'bela', 'chitra', 'dev', 'esha');
  const [asha, bela, chitra, dev, esha] = people;
  const { call, seenBy, announcements, link, join } = await startCommunity(asha);
  const group = await startGroup(asha, bela, chitra, dev);
  // The block has to exist before the link. Linking then takes bela and dev into the community but
  // leaves out chitra, who blocked the person doing it.
  await chitra.client.from('blocks').insert({ blocked_user_id: asha.id }).throwOnError();
  await link(asha, group);
  expect(await seenBy(chitra)).toBeUndefined();

  // The group doesn't require approval, but somebody who was removed must ask all the same. When
  // an admin adds bela again, that ends: she leaves by herself and can come back without asking.
  await inGroup(asha, 'remove_group_member', group, { p_user_id: bela.id });
  expect(await join(bela, group)).toBe('requested');
  await add(asha, group, bela);
  await inGroup(bela, 'leave_group', group);
  expect(await join(bela, group)).toBe('joined');

  // Dev loses the community but stays in the group. Neither rejoining that group by invite nor the
  // link of another group with dev in it brings the membership back.
  await call(asha, 'remove_community_member', { p_user_id: dev.id });
  const invite = { p_expires_at: null, p_max_uses: null, p_requires_approval: false };
  const { token } = await inGroup(asha, 'create_group_invite', group, invite);
  await inGroup(dev, 'leave_group', group);
  await dev.call('join_group_via_invite', { p_token: token });
  await link(asha, await startGroup(asha, dev));
  expect([await isIn(dev, group), await seenBy(dev)]).toEqual([true, undefined]);
  // Adding dev to the announcements chat itself does undo the removal, since here an admin chooses
  // it expressly.
  await add(asha, announcements, dev);
  expect(await seenBy(dev)).toBeDefined();

  // The same rule for somebody who left by choice: neither a newly linked group nor being added to
  // a linked one pulls esha back in.
  await add(asha, announcements, esha);
  await call(esha, 'leave_community');
  await link(asha, await startGroup(asha, esha));
  expect(await seenBy(esha)).toBeUndefined();
  await add(asha, group, esha);
  expect(await seenBy(esha)).toBeUndefined();
});

test('a repeated request to create a group and a person who joins it never wait for each other', async () => {
  const [owner] = await senders(backend, 'owner');
  const { call, announcements } = await startCommunity(owner);
  const p_id = randomUUID();
  // Sends the same `p_id` each time, which is what makes the second call a repetition of the
  // first.
  const create = () =>
    call(owner, 'create_community_group', { p_name: 'Cooks', p_description: null, p_id });
  await create();
  const { repeated } = await backend.database.asOwner(async (query) => {
    // With `nowait` a lock that somebody else holds raises an error at once. The test therefore
    // fails clearly if the repeated request already holds the community while it waits for the
    // group.
    const lock = (id: string) =>
      query('select from public.conversations where id = $1 for no key update nowait', [id]);
    // A person who joins locks the group, and then the community.
    await lock(p_id);
    const waiting = create();
    // Without this the second lock could be taken before the repeated request has reached the
    // database, and the test would prove nothing.
    await untilWaiting(backend, 1);
    await lock(announcements);
    // Wrapped in an object because an async function waits for a promise that it returns directly.
    // The request can finish only after this transaction releases its locks, so both would hang.
    return { repeated: waiting };
  });
  expect(await repeated).toBe(p_id);
});
