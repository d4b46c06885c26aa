/*
 * Registers the tests of a space's life: creating, changing, leaving and deleting it, inviting and
 * finding people, and personal read and notification settings. Each test builds a fresh community
 * of owner, moderator and member, with a stranger outside it, and most start with refusals before
 * the accepted changes. Expectations read either an actor's store, which events update, or the
 * direct answer of an operation, so steps that depend on an event wait for it.
 */
import { expect, test } from 'vitest';
import type { SpacePatch } from '../spacesBackend';
import { community, ENDLESS, expectRefusals, type Meet, orNothing, spaceOf } from './cast';

export function spaceScenarios(meet: Meet): void {
  test('a new space shows a welcome and who joined, and people see only what they may', async () => {
    const { owner, mod, member, stranger, spaceId, name, general } = await community(meet);
    // Messages come oldest first, and the array must match in length: one welcome and two joins,
    // with none for the owner.
    expect(await owner.does.fetchMessages(general, null)).toMatchObject([
      {
        kind: 'system',
        content: `Welcome to **${name}**! This is the beginning of your Space. Invite friends to get started.`,
      },
      { kind: 'join', authorId: mod.id, content: '' },
      { kind: 'join', authorId: member.id },
    ]);
    expect(member.store.spaces[spaceId]).toMatchObject({ name, ownerId: owner.id, memberCount: 3 });
    expect(member.store.users[owner.id]?.displayName).toBe('Asha');

    const names = ({ store }: typeof mod) => store.data[spaceId]?.channels.map(({ name }) => name);
    expect(names(mod)).toContain('mod-chat');
    // Proves that the member's channel list has loaded, so the next check can't pass just because
    // there is no list.
    expect(names(member)).toContain('Staff');
    expect(names(member)).not.toContain('mod-chat');
    expect(await stranger.does.listSpaces()).toEqual([]);
    // A rejection and a null answer both count as hidden here. What matters is that the stranger
    // gets no snapshot.
    expect(await stranger.does.getSnapshot(spaceId).catch(() => null)).toBeNull();
  });

  test('people who manage a space can change its settings, and nothing else about it', async () => {
    const { owner, mod, stranger, spaceId, channel } = await community(meet);
    const elsewhere = await spaceOf(owner, 'blank');
    // The owner also owns `elsewhere`, yet its channel is refused: a system channel must belong to
    // the space itself, whoever asks.
    await expectRefusals([
      [
        () => owner.does.createSpace({ name: ' ', mode: 'private', templateId: 'blank' }),
        'Give your Space a name.',
      ],
      [() => owner.does.updateSpace(spaceId, { name: ' ' }), 'Give your Space a name.'],
      [
        () => owner.does.updateSpace(spaceId, { systemChannelId: elsewhere.channel('general').id }),
        'Channel not found',
      ],
      [
        () => mod.does.updateSpace(spaceId, { name: 'Mine' }),
        'You need the Manage Space permission.',
      ],
      [
        () => stranger.does.updateSpace(spaceId, { name: 'Mine' }),
        'You need the Manage Space permission.',
      ],
    ]);

    const systemChannelId = channel('welcome').id;
    // `ownerId` and `mode` are not patch keys, so the cast is needed to send them. They are
    // ignored without a refusal, while the name is trimmed and saved.
    const patch = { name: ' Chess ', systemChannelId, ownerId: mod.id, mode: 'private' };
    await owner.does.updateSpace(spaceId, patch as SpacePatch);
    await expect
      .poll(() => owner.store.spaces[spaceId])
      .toMatchObject({ name: 'Chess', systemChannelId, ownerId: owner.id, mode: 'community' });
  });

  test('members can leave, only the owner can delete the space, and that deletes its invites', async () => {
    const { owner, mod, member, stranger, spaceId, code, general } = await community(meet);
    await expectRefusals([
      [
        () => owner.does.leaveSpace(spaceId),
        'Transfer ownership or delete the Space before leaving.',
      ],
      [() => mod.does.deleteSpace(spaceId), 'Only the owner can delete a Space.'],
    ]);
    await owner.says(general, 'hello');
    await member.does.leaveSpace(spaceId);
    // Leaving clears the space from the member's own store, and the empty `toasts` shows that they
    // get no notice about it.
    expect(member.store).toMatchObject({ spaceOrder: [], activeSpaceId: null, toasts: [] });
    expect(await member.reads(general)).toEqual([]);
    // The count falls from 3 to 2, so leaving is visible to those who stay.
    expect((await owner.does.getSnapshot(spaceId)).space.memberCount).toBe(2);

    await owner.does.deleteSpace(spaceId);
    expect(owner.store.spaceOrder).toEqual([]);
    expect(await mod.does.listSpaces()).toEqual([]);
    expect(await stranger.does.previewInvite(code)).toBeNull();
  });

  test('an invite works by its code or its link until it is used up or revoked', async () => {
    const { owner, mod, member, stranger, spaceId, name, code, role } = await community(meet);
    const elsewhere = await spaceOf(owner, 'blank');
    await expectRefusals([
      [
        () => stranger.does.createInvite(spaceId, ENDLESS),
        'You need the Create Invite permission.',
      ],
      [() => member.does.createInvite(spaceId, ENDLESS), 'You need the Create Invite permission.'],
      [() => mod.does.revokeInvite(code), 'You need the Manage Space permission.'],
      [
        () =>
          owner.does.createInvite(spaceId, {
            ...ENDLESS,
            channelId: elsewhere.channel('general').id,
          }),
        'Channel not found',
      ],
    ]);
    // The role is what gives the member the right to create invites: the same person was refused
    // just before.
    await owner.does.setMemberRoles(spaceId, member.id, [role('Verified').id]);
    const once = await member.does.createInvite(spaceId, { maxUses: 1, maxAgeSec: 3600 });
    // Codes are sorted here and in the expected value, so the order of the answer doesn't matter.
    const codesOf = async ({ does }: typeof mod) =>
      (await orNothing(does.listInvites(spaceId))).map((invite) => invite.code).sort();
    expect(await codesOf(owner)).toEqual([code, once.code].sort());
    expect(await codesOf(member)).toEqual([once.code]);
    expect(await codesOf(stranger)).toEqual([]);

    // The spaces around the link are deliberate. Both preview and accept must find the code inside
    // pasted text.
    const link = ` https://halu.test/s/${once.code} `;
    expect(await stranger.does.previewInvite(link)).toMatchObject({
      code: once.code,
      space: { id: spaceId, name },
      memberCount: 3,
      alreadyMember: false,
    });
    await stranger.does.acceptInvite(link);
    await stranger.sees(spaceId, ({ members }) => members.length).toBe(4);
    // The stranger is a member by now. Accepting another invite succeeds but doesn't add them
    // twice, so the count stays 4.
    await stranger.does.acceptInvite(code);
    expect(await stranger.does.previewInvite(code)).toMatchObject({
      memberCount: 4,
      alreadyMember: true,
    });

    const own = await member.does.createInvite(spaceId, ENDLESS);
    // Creators can revoke their own invites without Manage Space, which the moderator lacked for
    // someone else's.
    await member.does.revokeInvite(own.code);
    await owner.does.revokeInvite(code);
    // All three invites are gone: `once` was used up by its single use, and the other two were
    // revoked.
    expect(await codesOf(owner)).toEqual([]);
    await expectRefusals(
      [once.code, own.code, code].map((gone) => [
        () => stranger.does.acceptInvite(gone),
        'This invite is invalid or has expired.',
      ]),
    );
  });

  test('only a community that is set as discoverable can be found, and joined without an invite', async () => {
    const { owner, stranger, spaceId, name } = await community(meet);
    // This space has the same name and gets the flag too, but its mode is private, so neither
    // search may return it.
    const closed = await owner.does.createSpace({ name, mode: 'private', templateId: 'blank' });
    await owner.does.updateSpace(closed.id, { isDiscoverable: true });
    expect(await stranger.does.listDiscoverable(name)).toEqual([]);
    await expectRefusals([
      [() => stranger.does.joinDiscoverable(spaceId), 'This Space is invite-only.'],
      [() => stranger.does.joinDiscoverable(closed.id), 'This Space is invite-only.'],
    ]);

    await owner.does.updateSpace(spaceId, { isDiscoverable: true });
    // The search ignores case. Exactly one result is expected, so the private space with the same
    // name must still be missing.
    expect(await stranger.does.listDiscoverable(name.toUpperCase())).toMatchObject([
      { id: spaceId, memberCount: 3 },
    ]);
    await stranger.does.joinDiscoverable(spaceId);
    await stranger.sees(spaceId, ({ members }) => members.length).toBe(4);
  });

  test('read states and notification settings are personal, and are kept until the person leaves the space', async () => {
    const { owner, member, stranger, spaceId, general } = await community(meet);
    const elsewhere = await spaceOf(member, 'blank');
    const { id } = await owner.says(general, 'hello');
    await member.does.ackChannel(general, id);
    // Both calls have the same target, so the second replaces the first. With the channel setting
    // that follows, "mentions" and "all" remain.
    for (const level of ['nothing', 'mentions'] as const)
      await member.does.setNotificationSetting({ spaceId, channelId: null, level });
    await member.does.setNotificationSetting({ spaceId, channelId: general, level: 'all' });
    await expectRefusals([
      [() => stranger.does.setNotificationSetting({ spaceId, level: 'all' }), 'Space not found'],
      [
        () =>
          member.does.setNotificationSetting({
            spaceId,
            channelId: elsewhere.channel('general').id,
          }),
        'Channel not found',
      ],
    ]);

    await member.starts();
    expect(member.store.readStates[general]).toMatchObject({
      lastReadMessageId: id,
      mentionCount: 0,
    });
    expect(member.store.notif.map(({ level }) => level).sort()).toEqual(['all', 'mentions']);
    expect(await owner.does.getNotificationSettings()).toEqual([]);
    await member.does.leaveSpace(spaceId);
    // Leaving removes the space setting and the channel setting, both in the store and in the
    // backend.
    expect([member.store.notif, await member.does.getNotificationSettings()]).toEqual([[], []]);
  });
}
