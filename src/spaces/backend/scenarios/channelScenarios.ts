/*
 * Registers tests that state how a spaces backend must treat channels: who may create, edit, move,
 * hide and delete them, and how overwrites pass from a category to its channels. The backend comes
 * in through the `meet` argument, so the same expectations can run against whatever `meet`
 * supplies. Each test asks `community` for its own cast, lets the actors change things through
 * `does`, and then checks returned values, refusal messages, or what an actor sees and reads
 * afterwards. Steps within a test build on each other, so their order matters.
 */
import { expect, test } from 'vitest';
import { FOR_MEMBER, FOR_ROLE } from '../../model/channel';
import { NONE, P } from '../../model/permissions';
import type { ChannelPatch, NewChannelInput } from '../spacesBackend';
import { community, expectRefusals, type Meet, spaceOf } from './cast';

export function channelScenarios(meet: Meet): void {
  test('a plain member cannot create, change or delete channels', async () => {
    const { member, spaceId, general, channel } = await community(meet);
    const { does } = member;
    // The literal type has to be kept by `as const`, because a plain string would not fit the
    // channel type that `createChannel` takes.
    const text = { spaceId, type: 'text', name: 'mine' } as const;
    const view = { type: FOR_MEMBER, id: member.id, allow: P.VIEW_CHANNEL, deny: NONE } as const;
    // A refusal names the channel in which the permission was checked. Creating inside a category
    // is checked in that category, while creating at the top level or reordering is checked for
    // the whole space. Overwrites and syncing need Manage Permissions instead of Manage Channels.
    await expectRefusals([
      [() => does.createChannel(text), 'You need the Manage Channels permission.'],
      [
        () => does.createChannel({ ...text, parentId: channel('Community').id }),
        'You need the Manage Channels permission in #Community.',
      ],
      [
        () => does.updateChannel(general, { name: 'mine' }),
        'You need the Manage Channels permission in #general.',
      ],
      [() => does.deleteChannel(general), 'You need the Manage Channels permission in #general.'],
      [() => does.reorderChannels(spaceId, []), 'You need the Manage Channels permission.'],
      [
        () => does.setOverwrite(general, view),
        'You need the Manage Permissions permission in #general.',
      ],
      [
        () => does.removeOverwrite(channel('rules').id, FOR_ROLE, spaceId),
        'You need the Manage Permissions permission in #rules.',
      ],
      [
        () => does.syncWithCategory(channel('rules').id),
        'You need the Manage Permissions permission in #rules.',
      ],
    ]);
  });

  test('a new channel comes last in its category, with a name that fits its type', async () => {
    const { owner, spaceId, channel, general } = await community(meet);
    // The same owner has this second space too, so the refusals below cannot come from a missing
    // permission. They come from ids that belong to another space.
    const elsewhere = await spaceOf(owner, 'gaming');
    // The input is spread last, so a call can replace the default type and name.
    const make = (input: Partial<NewChannelInput>) =>
      owner.does.createChannel({ spaceId, type: 'text', name: ' Chai  चर्चा! ', ...input });
    const staff = channel('Staff');

    // A text name is trimmed and lowercased, the run of two spaces becomes one hyphen, and the
    // exclamation mark is dropped. The combining marks of the Devanagari word must survive, so a
    // filter that keeps plain letters alone would fail here.
    await owner.seesChannel(await make({ parentId: staff.id })).toMatchObject({
      name: 'chai-चर्चा',
      position: 2,
      synced: true,
      overwrites: staff.overwrites,
    });
    // Deleting a sibling tells a position counted from the siblings apart from one taken after the
    // last of them. A count would give 2 again and collide with the channel made above, whereas
    // the next position has to be 3.
    await owner.does.deleteChannel(channel('mod-chat').id);
    expect(await make({ parentId: staff.id })).toMatchObject({ position: 3 });
    // Without a parent the channel is placed among the top-level ones and has no category to be in
    // sync with. A voice name is just trimmed: its capital, double space and punctuation stay. The
    // bitrate was not passed, so 64,000 is the default.
    expect(await make({ type: 'voice', userLimit: 4 })).toMatchObject({
      name: 'Chai  चर्चा!',
      position: 4,
      synced: false,
      userLimit: 4,
      bitrate: 64_000,
    });
    // `toMatchObject` also compares the length of arrays, so a new forum must start with exactly
    // these two tags.
    expect((await make({ type: 'forum' })).tags).toMatchObject([
      { name: 'Question' },
      { name: 'Discussion' },
    ]);
    // The name "?!" is not blank, but nothing of it is left once it is turned into a text channel
    // name. A parent must be a category of the same space, so a text channel and a channel from
    // elsewhere are both reported as not found.
    await expectRefusals([
      [() => make({ name: '?!' }), 'Channel name is required.'],
      [() => make({ parentId: general }), 'Channel not found'],
      [() => make({ parentId: elsewhere.channel('Voice').id }), 'Channel not found'],
      [
        () => make({ isPrivate: true, allowRoleIds: [elsewhere.role('Member').id] }),
        'Role not found',
      ],
    ]);
  });

  test('only its creator and the chosen roles can see a private channel', async () => {
    const { owner, mod, member, spaceId, channel, role } = await community(meet);
    const parentId = channel('Community').id;
    // An overwrite of the category lets the member create channels in it.
    await owner.does.setOverwrite(parentId, {
      type: FOR_MEMBER,
      id: member.id,
      allow: P.MANAGE_CHANNELS,
      deny: NONE,
    });
    const verified = role('Verified').id;
    const { id, synced } = await member.does.createChannel({
      spaceId,
      parentId,
      type: 'text',
      name: 'plans',
      isPrivate: true,
      allowRoleIds: [verified],
    });
    // The message is written before anybody else reads, so the empty result for the moderator
    // means hidden and not merely empty. It also shows that the creator can use the channel.
    await member.says(id, 'a surprise');
    // The private channel sits in a category but carries overwrites of its own, so it does not
    // count as synced.
    expect(synced).toBe(false);
    expect(await mod.reads(id)).toEqual([]);
    // Gaining a chosen role is enough to reveal the channel, including what was written earlier.
    await owner.does.setMemberRoles(spaceId, mod.id, [verified]);
    expect(await mod.reads(id)).toEqual(['a surprise']);
  });

  test('synced channels get the overwrites of their category, channels with their own keep them', async () => {
    const { owner, member, spaceId, channel, role, general } = await community(meet);
    const rules = channel('rules');
    const verified = { type: FOR_ROLE, id: role('Verified').id } as const;
    // Pinning is both allowed and denied here on purpose. The stored form keeps the allow and
    // removes that bit from the deny, which leaves attaching files as the one denied permission.
    const both = { ...verified, allow: P.PIN_MESSAGES, deny: P.PIN_MESSAGES | P.ATTACH_FILES };
    const stored = { ...both, deny: P.ATTACH_FILES };

    await owner.does.setOverwrite(channel('Start Here').id, both);
    // The category was changed just before, yet the member still cannot write in "rules". That
    // channel has its own overwrites and must not take over the category's until somebody syncs
    // it.
    await expectRefusals([
      [
        () => member.says(rules.id, 'mine'),
        'You do not have permission to send messages in this channel.',
      ],
    ]);
    // Syncing replaces the channel's list instead of merging into it: exactly the one overwrite of
    // the category remains.
    await owner.does.syncWithCategory(rules.id);
    await owner.seesChannel(rules).toMatchObject({ synced: true, overwrites: [stored] });

    // Editing the overwrites of "general" itself takes it out of sync. The id of the space stands
    // for the role that everybody has.
    await owner.does.removeOverwrite(general, FOR_ROLE, spaceId);
    await owner.does.setOverwrite(channel('Community').id, both);
    // The same change to the category reaches "introductions", which was left alone, but not
    // "general", which stays unsynced with an empty list. Removing the overwrite from the category
    // later has to empty "introductions" again.
    await owner.seesChannel(channel('introductions')).toMatchObject({ overwrites: [stored] });
    await owner.seesChannel(channel('general')).toMatchObject({ synced: false, overwrites: [] });
    await owner.does.removeOverwrite(channel('Community').id, verified.type, verified.id);
    await owner.seesChannel(channel('introductions')).toMatchObject({ overwrites: [] });
  });

  test('an overwrite needs a member or role of the space, and only permissions that its editor has', async () => {
    const { owner, mod, stranger, spaceId, general, channel, role } = await community(meet);
    const elsewhere = await spaceOf(owner, 'gaming');
    const { id, permissions } = role('Moderator');
    // The new bit is added with OR so that the role keeps its other permissions. Managing roles is
    // what lets the moderator edit overwrites, while Manage Channels stays out of reach for the
    // refusals below.
    await owner.does.updateRole(id, spaceId, { permissions: permissions | P.MANAGE_ROLES });
    const own = { type: FOR_ROLE, id, allow: P.PIN_MESSAGES, deny: NONE } as const;
    await mod.does.setOverwrite(general, own);
    // Denying a permission one lacks is refused just like allowing it. The other cases vary one
    // field of the overwrite that was accepted above, so the changed field is what causes the
    // refusal.
    await expectRefusals([
      [
        () => mod.does.setOverwrite(general, { ...own, allow: P.MANAGE_CHANNELS }),
        "You can't allow or deny permissions you don't have yourself.",
      ],
      [
        () => mod.does.setOverwrite(general, { ...own, deny: P.MANAGE_CHANNELS }),
        "You can't allow or deny permissions you don't have yourself.",
      ],
      [
        () => mod.does.setOverwrite(general, { ...own, id: elsewhere.role('Member').id }),
        'Role not found',
      ],
      [
        () => mod.does.setOverwrite(general, { ...own, type: FOR_MEMBER, id: stranger.id }),
        'Member not found',
      ],
      [
        () => mod.does.syncWithCategory(channel('Community').id),
        'This channel is not in a category.',
      ],
    ]);
  });

  test('an update only changes settings, and reordering moves channels only within their space', async () => {
    const { owner, spaceId, channel, general } = await community(meet);
    const elsewhere = await spaceOf(owner, 'blank');
    // Taken before anything changes, because the later checks compare with the old parent and with
    // the overwrites of "Staff".
    const [before, staff] = [channel('general'), channel('Staff')];
    const settings = { name: 'Main Hall', topic: 'Anything', slowmodeSec: 5, nsfw: true };
    // The cast lets `parentId` and `type` past the type checker. The backend has to ignore both at
    // run time, since otherwise an update could move a channel or turn it into another type. "Main
    // Hall" also stays as typed, unlike the name of a newly created text channel.
    await owner.does.updateChannel(general, {
      ...settings,
      parentId: staff.id,
      type: 'voice',
    } as ChannelPatch);
    await owner
      .seesChannel(before)
      .toMatchObject({ ...settings, parentId: before.parentId, type: 'text' });
    await expectRefusals([
      [() => owner.does.updateChannel(general, { name: ' ' }), 'Channel name is required.'],
      [
        () =>
          owner.does.reorderChannels(spaceId, [
            { id: general, parentId: elsewhere.channel('Text Channels').id, position: 0 },
          ]),
        'Channel not found',
      ],
    ]);

    const [rules, foreign] = [channel('rules'), elsewhere.channel('general')];
    // The positions are 2, 3 and 4. A foreign channel in the list is skipped without an error and
    // the others still move, whereas a foreign parent, as above, makes the request fail.
    await owner.does.reorderChannels(
      spaceId,
      [before, rules, foreign].map(({ id }, index) => ({
        id,
        parentId: staff.id,
        position: 2 + index,
      })),
    );
    // "general" was in sync with its old category, so it takes the overwrites of the new one.
    // "rules" had its own and keeps them after the move.
    await owner
      .seesChannel(before)
      .toMatchObject({ parentId: staff.id, position: 2, overwrites: staff.overwrites });
    await owner
      .seesChannel(rules)
      .toMatchObject({ parentId: staff.id, overwrites: rules.overwrites });
    await owner.seesChannel(foreign).toMatchObject({ parentId: foreign.parentId });
  });

  test('deleting a channel deletes its threads, and deleting a category keeps its channels as hidden as before', async () => {
    const { owner, spaceId, channel, general } = await community(meet);
    const thread = await owner.does.createThread({
      parentChannelId: general,
      name: 'Aside',
      content: 'hello',
    });
    await owner.does.deleteChannel(general);
    await owner.does.deleteChannel(channel('Staff').id);

    // The channel moves to the top level with its overwrites unchanged. Losing them together with
    // the category would open a hidden channel to everybody.
    await owner
      .seesChannel(channel('mod-chat'))
      .toMatchObject({ parentId: null, overwrites: channel('mod-chat').overwrites });
    for (const gone of [thread, channel('general'), channel('Staff')])
      await owner.seesChannel(gone).toBeUndefined();
    // The deleted channel was also the system channel of the space, so that reference must be
    // cleared. Polling gives the store time to catch up, and `toBeNull` would fail on undefined if
    // the space itself were missing.
    await expect.poll(() => owner.store.spaces[spaceId]?.systemChannelId).toBeNull();
    expect(await owner.reads(thread.id)).toEqual([]);
  });
}
