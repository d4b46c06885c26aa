/*
 * Registers tests that state what a spaces backend must allow, refuse and return for messages,
 * reactions, searches and threads. Each test starts from `talk`, which adds a helper for denying
 * permissions to the cast of `community`. Most follow the same path: an allowed action first, then
 * a denied permission or a refused variant, then a look at what remains. Some checks ask the
 * backend directly, and others look into an actor's store, where messages have to be loaded before
 * changes to them can be observed.
 */
import { expect, test } from 'vitest';
import { FOR_ROLE } from '../../model/channel';
import { NONE, P, type PermissionBits } from '../../model/permissions';
import type { ChannelPatch, NewThreadInput } from '../spacesBackend';
import { type Actor, community, expectRefusals, type Meet, orNothing } from './cast';

/**
 * Expected back unchanged when the sender may attach files.
 */
const PICTURE = { id: 'a1', name: 'cat.png', mime: 'image/png', url: 'https://halu.test/cat.png' };
const NO_SENDING = 'You do not have permission to send messages in this channel.';
const NO_ACCESS = 'You do not have access to this channel.';

export function messageScenarios(meet: Meet): void {
  /** `denyAll` takes permissions from everybody in the channel "general". */
  async function talk() {
    const cast = await community(meet);
    const { owner, spaceId, general } = cast;
    // The overwrite targets the role whose id is the id of the space, which is the role that
    // everybody has. It allows nothing, so the call purely takes permissions away.
    const denyAll = (deny: PermissionBits, channelId = general) =>
      owner.does.setOverwrite(channelId, { type: FOR_ROLE, id: spaceId, allow: NONE, deny });
    return { ...cast, denyAll };
  }

  test('people can only write where they have the permission, and only messages of a valid length', async () => {
    const { owner, member, stranger, general, channel } = await talk();
    // Length is counted in UTF-16 units. An emoji here takes two, so 2000 of them and one letter
    // make 4001, one more than allowed. "Community" is a category, which is why even the owner
    // cannot write there.
    await expectRefusals([
      [() => stranger.says(general, 'hello'), NO_SENDING],
      [() => member.says(channel('rules').id, 'hello'), NO_SENDING],
      [() => member.says(channel('mod-chat').id, 'hello'), NO_SENDING],
      [() => owner.says(channel('Community').id, 'hello'), NO_SENDING],
      [() => member.says(general, ' \n'), 'Message is empty.'],
      [() => member.says(general, `${'😀'.repeat(2000)}a`), 'Message is too long (4000 max).'],
    ]);

    // With its two outer spaces this text has 4002 units. It must be accepted, so trimming has to
    // happen before the length is measured.
    const longest = await member.says(general, ` ${'😀'.repeat(2000)} `);
    const hidden = await owner.says(channel('mod-chat').id, 'between us');
    await member.store.loadMessages(general);
    await member.store.sendMessage(general, ' yes ', longest.id);
    // The reply points to a message in another channel, which this member cannot read. The message
    // is still sent, but as a plain one with `replyToId` null, so no reference to the hidden
    // message gets out.
    await member.store.sendMessage(general, 'no', hidden.id);
    const { items = [] } = member.store.messages[general] ?? {};
    expect(items.slice(-3)).toMatchObject([
      { id: longest.id },
      { kind: 'reply', content: 'yes', replyToId: longest.id, authorId: member.id },
      { kind: 'default', content: 'no', replyToId: null },
    ]);
    // The channel must point to the newest loaded message, which here is the plain "no".
    await member.seesChannel(channel('general')).toMatchObject({ lastMessageId: items.at(-1)?.id });
    expect(await stranger.reads(general)).toEqual([]);
    expect(await member.reads(channel('mod-chat').id)).toEqual([]);
  });

  test('mentions and files need their permissions', async () => {
    const { owner, mod, member, stranger, general, role, denyAll } = await talk();
    const [open, closed] = [role('Moderator').id, role('Admin').id];
    // Six mentions test the parsing: everyone, a member, a person outside the space, two roles and
    // an id that belongs to no role. The content stays as written even where a mention has no
    // effect.
    const text = `@everyone <@${owner.id}> <@${stranger.id}> <@&${open}> <@&${closed}> <@&nobody>`;
    // The outsider and the unknown role are dropped. A plain member may mention the Moderator role
    // but not the Admin role, and cannot mention everyone. The moderator, sending the same text
    // below, gets both roles and everyone.
    expect(await member.says(general, text, { attachments: [PICTURE] })).toMatchObject({
      content: text,
      mentions: [owner.id],
      mentionRoles: [open],
      mentionEveryone: false,
      attachments: [PICTURE],
    });
    expect(await mod.says(general, text)).toMatchObject({
      mentionRoles: [open, closed],
      mentionEveryone: true,
    });

    await denyAll(P.ATTACH_FILES);
    // A message that has text is still sent when files are not allowed, but without its
    // attachments.
    expect((await member.says(general, 'look', { attachments: [PICTURE] })).attachments).toEqual(
      [],
    );
    await expectRefusals([
      [
        () => member.says(general, '', { attachments: [PICTURE] }),
        'You need the Attach Files permission in #general.',
      ],
    ]);
  });

  test('slow mode delays members, but not moderators', async () => {
    const { owner, mod, member, general } = await talk();
    await owner.does.updateChannel(general, { slowmodeSec: 60 });
    // The moderator writes twice in a row without being stopped. The member's first message passes
    // as well and starts the wait for the next one.
    for (const actor of [mod, mod, member]) await actor.says(general, 'hello');
    // The pattern accepts 60 or anything from 40 to 59, so up to about 20 seconds may pass between
    // the two messages on a slow machine.
    await expect(member.says(general, 'again')).rejects.toThrow(
      /^Slowmode is on\. Wait (60|[45]\d)s\.$/,
    );
  });

  test('pages and searches only return messages that the person may read', async () => {
    const { owner, member, stranger, spaceId, code, channel, denyAll } = await talk();
    const { id: channelId } = channel('introductions');
    const texts = async (found: Promise<{ content: string }[]>) =>
      (await orNothing(found)).map(({ content }) => content);
    const sent = [];
    // Sent one after the other, because the pages and search results below depend on the order.
    for (const text of ['Tea one', 'tea two', '100% tea'])
      sent.push(await owner.says(channelId, text));
    await member.says(channelId, 'TEA for me');
    await owner.says(channel('mod-chat').id, 'secret tea');

    // A page holds the newest messages but lists them oldest first. With four readable messages
    // and a limit of 2, these are the third and the fourth.
    expect(await texts(member.does.fetchMessages(channelId, null, 2))).toEqual([
      '100% tea',
      'TEA for me',
    ]);
    // The id marks where the page ends and is itself left out. Going back one step from the third
    // message gives the second.
    expect(await texts(member.does.fetchMessages(channelId, sent[2]?.id ?? null, 1))).toEqual([
      'tea two',
    ]);
    const search = (actor: Actor, query: string) =>
      texts(actor.does.searchMessages(spaceId, query));
    // Search lists the newest first, unlike a page. The author filter ignores case and leaves out
    // the member's own message, and the owner's message in "mod-chat" is missing because this
    // member cannot read that channel.
    expect(await search(member, 'from:ASH tea')).toEqual(['100% tea', 'tea two', 'Tea one']);
    // The percent sign must be taken literally. As an SQL wildcard it would match all messages
    // instead of one.
    expect(await search(member, '%')).toEqual(['100% tea']);
    expect(await search(member, ' ')).toEqual([]);
    expect(await search(stranger, 'tea')).toEqual([]);

    // Without the history permission people can read just what was written after they joined, so
    // the stranger joins between the old messages and the fresh one. The search has to apply the
    // same limit as the page.
    await denyAll(P.READ_MESSAGE_HISTORY, channelId);
    // Wait, because a message from the same millisecond as the joining counts as written after it.
    await new Promise((resolve) => setTimeout(resolve, 5));
    await stranger.does.acceptInvite(code);
    await owner.says(channelId, 'fresh tea');
    expect(await stranger.reads(channelId)).toEqual(['fresh tea']);
    expect(await search(stranger, 'tea')).toEqual(['fresh tea']);
  });

  test('authors can edit and delete their own messages, and moderators can delete and pin all messages', async () => {
    const { owner, mod, member, general } = await talk();
    // The awaits inside the array run in turn, so the messages are sent in this order.
    const [mine, other, theirs] = [
      await member.says(general, 'one'),
      await member.says(general, 'two'),
      await mod.says(general, 'three'),
    ];
    // Even the owner of the space cannot edit another person's words. An edit has to pass the same
    // checks for blank and overlong text as a new message.
    await expectRefusals([
      [
        () => owner.does.editMessage(mine.id, general, 'changed'),
        'You can only edit your own messages.',
      ],
      [() => member.does.editMessage(mine.id, general, ' '), 'Message is empty.'],
      [
        () => member.does.editMessage(mine.id, general, 'a'.repeat(4001)),
        'Message is too long (4000 max).',
      ],
      [
        () => member.does.deleteMessage(theirs.id, general),
        'You need the Manage Messages permission in #general.',
      ],
      [
        () => member.does.setPinned(mine.id, general, true),
        'You need the Pin Messages permission.',
      ],
    ]);

    // The store must hold the messages first. Otherwise the check after the deletion would pass
    // simply because the message had not been loaded.
    await member.store.loadMessages(general);
    await member.does.editMessage(mine.id, general, ' first ');
    await member
      .seesMessage(mine)
      .toMatchObject({ content: 'first', editedAt: expect.any(String) });
    await member.does.deleteMessage(other.id, general);
    await member.seesMessage(other).toBeUndefined();

    await mod.store.loadMessages(general);
    await mod.does.setPinned(mine.id, general, true);
    await mod.seesMessage(mine).toMatchObject({ pinned: true });
    await mod.does.deleteMessage(mine.id, general);
    expect(await owner.reads(general)).toEqual(['three']);
  });

  test('people who have left are still shown by name on their messages and in mentions', async () => {
    const { owner, mod, member, general, spaceId } = await talk();
    await member.says(general, `ask <@${mod.id}>`);
    for (const { does } of [member, mod]) await does.leaveSpace(spaceId);
    // The owner starts and loads the channel after both have gone, so neither is a member any more
    // at that point. Both the author and the person who was merely mentioned must still end up
    // among the known users.
    await owner.starts();
    await owner.store.loadMessages(general);
    for (const { id, name } of [member, mod])
      expect(owner.store.users[id]).toMatchObject({ displayName: name });
  });

  test('only the first reaction with an emoji needs the permission to react', async () => {
    const { owner, member, stranger, general, denyAll } = await talk();
    const message = await owner.says(general, 'hello');
    const react = ({ does }: Actor, emoji: string) =>
      does.toggleReaction(message.id, general, emoji);
    await member.store.loadMessages(general);
    await react(member, '🔥');
    await react(owner, '👍');
    // From here on a new emoji is refused, but the member can still join the owner's 👍 and take
    // back the 🔥.
    await denyAll(P.ADD_REACTIONS);
    await expectRefusals([
      [() => react(member, '💯'), 'You need the Add Reactions permission in #general.'],
      [() => react(stranger, '👍'), NO_ACCESS],
    ]);
    await react(member, '👍');
    await react(member, '🔥');
    // The 🔥 had one user, so its entry disappears when that user is removed instead of staying
    // with an empty list. The users of the 👍 are listed in the order in which they reacted.
    await member
      .seesMessage(message)
      .toMatchObject({ reactions: [{ emoji: '👍', userIds: [owner.id, member.id] }] });
  });

  test('members can rename threads that they started, and moderators can lock and delete them', async () => {
    const { owner, mod, member, general, channel, denyAll } = await talk();
    const starter = await owner.says(general, 'a question');
    await member.store.loadMessages(general);
    const thread = await member.does.createThread({
      parentChannelId: general,
      name: ' Aside ',
      fromMessageId: starter.id,
      content: 'first',
    });
    await member.seesMessage(starter).toMatchObject({ threadId: thread.id });
    await member
      .seesChannel(thread)
      .toMatchObject({ type: 'public_thread', name: 'Aside', starterMessageId: starter.id });
    expect(await owner.reads(thread.id)).toEqual(['first']);

    // Having started the thread is enough to rename it. The `parentId`, which needs the cast to
    // get past the type, must be ignored, or a member could move a thread into another channel.
    await member.does.updateChannel(thread.id, {
      name: 'Answers',
      parentId: channel('mod-chat').id,
    } as ChannelPatch);
    await member
      .seesChannel(thread)
      .toMatchObject({ name: 'Answers', parentId: general, messageCount: 1 });
    // Locking stops the member who started the thread but not the moderator. The starter cannot
    // unlock or delete it either.
    await mod.does.updateChannel(thread.id, { locked: true });
    await mod.says(thread.id, 'closed');
    await expectRefusals([
      [() => member.says(thread.id, 'more'), 'This thread is locked.'],
      [
        () => member.does.updateChannel(thread.id, { locked: false }),
        'You need the Manage Threads permission in #Answers.',
      ],
      [
        () => member.does.deleteChannel(thread.id),
        'You need the Manage Threads permission in #Answers.',
      ],
    ]);
    // A thread follows the visibility of its parent, so hiding "general" hides it even from the
    // person who started it. The thread is still locked, yet the refusal now speaks of the missing
    // permission, so that check comes before the lock.
    await denyAll(P.VIEW_CHANNEL);
    expect(await member.reads(thread.id)).toEqual([]);
    await expectRefusals([
      [() => member.says(thread.id, 'more'), 'You can’t send messages in threads here.'],
      [() => member.does.updateChannel(thread.id, { name: 'Mine' }), NO_ACCESS],
    ]);
    await owner.store.loadMessages(general);
    await owner.does.deleteChannel(thread.id);
    expect(await owner.reads(thread.id)).toEqual([]);
    // Deleting the thread must also clear the link on the message it was started from.
    await owner.seesMessage(starter).toMatchObject({ threadId: null });
  });

  test('starting a thread or post needs the permission, and a post only gets tags of its forum', async () => {
    const { owner, member, spaceId, general, channel, denyAll } = await talk();
    const forum = channel('help-forum');
    const start = (parentChannelId: string, more?: Partial<NewThreadInput>) =>
      member.does.createThread({ parentChannelId, name: 'Help', ...more });
    await owner.does.updateChannel(forum.id, { requireTag: true });
    await denyAll(P.CREATE_PRIVATE_THREADS);
    const hidden = await owner.says(channel('mod-chat').id, 'between us');
    const tagIds = forum.tags?.slice(0, 1).map(({ id }) => id) ?? [];
    // The id of "general" is not a tag and is dropped, while the real tag stays. The starter
    // message lies in another channel, so it is dropped as well and the post is created without
    // one.
    const post = await start(forum.id, { tagIds: [...tagIds, general], fromMessageId: hidden.id });
    expect(post).toMatchObject({ appliedTags: tagIds, starterMessageId: null, ownerId: member.id });
    // Tags are counted after unknown ids have been removed, so passing just the id of a channel
    // equals passing none. A post is itself a thread and cannot hold further threads.
    await expectRefusals([
      [() => start(forum.id), 'This forum requires at least one tag.'],
      [() => start(forum.id, { tagIds: [general] }), 'This forum requires at least one tag.'],
      [() => start(general, { name: ' ' }), 'Give it a title.'],
      [() => start(general, { isPrivate: true }), 'You can’t create threads here.'],
      [() => start(channel('rules').id), 'You can’t create threads here.'],
      [() => start(post.id), 'You can’t create threads here.'],
      [() => start(general, { content: 'a'.repeat(4001) }), 'Message is too long (4000 max).'],
    ]);

    await denyAll(P.SEND_MESSAGES_IN_THREADS);
    await expectRefusals([
      [() => start(general, { content: 'first' }), 'You can’t send messages in threads here.'],
    ]);
    // None of the refused attempts may leave a thread behind. This includes those refused because
    // of their first message, so that message must be checked before the thread is kept.
    const { channels } = await owner.does.getSnapshot(spaceId);
    expect(channels.filter(({ parentId }) => parentId === general)).toEqual([]);
    await denyAll(P.SEND_MESSAGES, forum.id);
    // The valid tag is passed so that the missing permission is the one possible reason for the
    // refusal.
    await expectRefusals([
      [() => start(forum.id, { tagIds }), 'You can’t create posts in this forum.'],
    ]);
  });
}
