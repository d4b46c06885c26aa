/*
 * Plays out the chat list with simulated people, each with a phone and sometimes a tablet, against
 * a shared test backend. A test lets people act through their stores and repositories, often while
 * one phone is offline or an answer is held back, and then compares the list in memory, the local
 * database and the server's answer. What reaches a device from elsewhere is polled for, while
 * effects of a person's own call are read as soon as that call returns.
 */
import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { Device } from '../../../test/device';
import { holdsAnswers, offline, online } from '../../../test/network';
import { people, person } from '../../../test/person';
import { onServer } from '../../../test/sharedDatabase';
import { expectWarnings } from '../../../test/warnings';

test('people can find, report, block and unblock each other', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const { conversationRepository: repository } = asha.phone.app;
  const { id, username } = bela;
  const profile = { id, username, displayName: 'bela', avatarReference: null, about: null };
  // The search ignores the spaces around the name. The single letter in the next search gives an
  // empty result instead of an error.
  expect(await repository.searchUsers(` ${username} `)).toEqual([profile]);
  expect(await repository.searchUsers(' b ')).toEqual([]);
  expect(await repository.getProfile(id)).toEqual(profile);
  expect(await repository.getProfile(randomUUID())).toBeNull();

  await repository.reportUser(id, 'spam');
  await repository.blockUser(id);
  // Blocking twice must not fail, and blocks are not counted: one unblock further down lifts both.
  await repository.blockUser(id);
  expect(await repository.isBlocked(id)).toBe(true);
  await expect(bela.startsChat(asha)).rejects.toThrow();
  await repository.unblockUser(id);
  expect(await repository.isBlocked(id)).toBe(false);
});

test('blocking a stranger removes their unanswered groups from the chat list of each device', async () => {
  const [asha, stranger] = await people('asha', 'stranger');
  const tablet = await asha.takesTablet();
  const groups = [await stranger.startsGroup('Win', asha), await stranger.startsGroup('Now', asha)];
  for (const group of groups) await stranger.sends(group, 'Call me');
  const answered = await stranger.startsGroup('Hikers', asha);
  // Both sides are sorted, so these checks compare which chats a device lists and not their order.
  const lists = async (...wanted: string[]) => {
    for (const device of [asha, tablet])
      await expect
        .poll(() => device.chats.conversations.map(({ id }) => id).sort())
        .toEqual(wanted.sort());
  };
  // Without this wait, the last check could pass on a device that had not received the two
  // unanswered groups yet.
  await lists(...groups, answered);
  // This answer is the only difference between the groups. After the block, the chat with an
  // answer stays and the two without one disappear.
  await asha.sends(answered, 'Who is this?');

  await asha.phone.app.conversationRepository.blockUser(stranger.id);
  await lists(answered);
});

test('a new chat uses the default timer for disappearing messages, and an existing one does not', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const timer = (chat: string) => asha.phone.app.databaseService.getDisappearingTimer(chat);
  const earlier = await bela.startsChat(asha);
  await bela.sends(earlier, 'hello');
  await asha.phone.app.updatePrivacySettings({ defaultDisappearingSeconds: 86_400 });
  // The chat already contains "hello" from before the setting was changed, so starting it again
  // must leave its timer at 0.
  expect(await timer(await asha.startsChat(bela))).toBe(0);

  const group = await asha.startsGroup('Trip', bela);
  expect(await timer(group)).toBe(86_400);
  await bela.seesInList(group, {
    lastMessage: { content: 'asha set disappearing messages to 24 hours' },
  });
});

test('a person who has left a group is no longer a member, but their messages keep their name', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const group = await asha.startsGroup('Trip', bela, chitra);
  // An empty object matches any member, so this compares just the number of members, here three.
  for (const somebody of [asha, chitra])
    await somebody.seesInList(group, { members: [{}, {}, {}] });
  // The phone misses both the message and the departure and learns of them together. The preview
  // must therefore name chitra although the list has two members left.
  asha.phone.setNetwork(offline);
  await chitra.sends(group, 'goodbye');
  await chitra.phone.app.conversationRepository.leaveConversation(group, chitra.id);
  asha.phone.setNetwork(online);
  await asha.seesInList(group, { members: [{}, {}], lastMessage: { preview: 'chitra: goodbye' } });
  await chitra.seesInList(group, { members: [], lastMessage: { preview: 'You left' } });
});

test('up to three chats can be pinned, and a pin that could not be sent is reverted', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const chats = [
    await asha.startsChat(bela),
    await asha.startsChat(chitra),
    await asha.startsGroup('Trip', bela),
    await asha.startsGroup('Work', bela),
  ];
  await asha.chats.load();
  const [first = '', second = '', third = '', fourth = ''] = chats;
  for (const chat of [first, second]) await asha.chats.setPinned(chat, true);
  // Keeps the order of the list, so the checks below also prove that the latest pin comes first.
  const pinned = () =>
    asha.chats.conversations.filter(({ pinnedAt }) => pinnedAt).map(({ id }) => id);

  asha.phone.setNetwork(offline);
  const refused = asha.chats.setPinned(third, true);
  // Checked before the request has ended: the pin shows at once, moves the chat to the top, and
  // disappears again when the request fails.
  expect(pinned()).toEqual([third, second, first]);
  await expect(refused).rejects.toThrow('fetch failed');
  expect(pinned()).toEqual([second, first]);

  asha.phone.setNetwork(online);
  await asha.chats.setPinned(third, true);
  await expect(asha.chats.setPinned(fourth, true)).rejects.toThrow('only pin up to 3');
  // The chat is pinned already, so this is not refused as a fourth pin, and it does not move the
  // chat from third place to first.
  await asha.chats.setPinned(first, true);
  expect(pinned()).toEqual([third, second, first]);
});

test('a late response to a pin does not change the chats of the next account on the phone', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsGroup('Trip', bela);
  await asha.chats.load();
  const line = holdsAnswers(/pin_conversation/, 1);
  asha.phone.setNetwork(line.network);
  // Not awaited, because both changes have to finish after the account has changed.
  const late = [asha.chats.setPinned(chat, true), asha.chats.setArchived(chat, true)];
  // Once an answer is held, the request has gone out under the first account. Logging out earlier
  // would test something else.
  await expect.poll(line.held).toBe(1);

  await asha.account.logout();
  await asha.account.login(bela.email, bela.password);
  await asha.chats.load();
  // Both accounts have this group, so a late answer for asha could overwrite the pin of bela under
  // the same id. The time read below tells the two pins apart.
  await asha.chats.setPinned(chat, true);
  const [{ pinnedAt } = {}] = asha.chats.conversations;
  line.release();
  // Whether the late calls succeed or fail does not matter here, just that they have ended before
  // the lists are compared.
  await Promise.allSettled(late);
  const kept = await asha.phone.app.databaseService.getCachedConversations();
  const answered = await asha.phone.app.conversationRepository.getConversations(bela.id);
  for (const list of [asha.chats.conversations, kept, answered])
    expect(list).toMatchObject([{ id: chat, pinnedAt, archivedAt: null }]);
});

test('a device that was offline while its group was deleted keeps the messages until they are cleared', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const tablet = await asha.takesTablet();
  const group = await asha.startsGroup('Trip', bela);
  await asha.sends(group, 'hello');
  await tablet.seesInList(group, { lastMessage: { content: 'hello' } });
  tablet.phone.setNetwork(offline);
  for (const { id, phone } of [bela, asha])
    await phone.app.conversationRepository.leaveConversation(group, id);
  // Removes the group directly in the database after both members have left, while the tablet is
  // still offline and has "hello" stored.
  await onServer((query) => query('delete from public.conversations where id = $1', [group]));
  tablet.phone.setNetwork(online);
  await tablet.seesInList(group, { hasLeft: true, lastMessage: { content: 'hello' } });

  // A draft and a recording are stored apart from the messages, so clearing the history has to
  // remove them as well.
  const { useChatPrefsStore, documentFolder } = tablet.phone.app;
  useChatPrefsStore.getState().setDraft(group, 'what I think of you');
  const spoken = documentFolder.folder('halu-recordings').folder(asha.id).folder(group).file('a');
  await spoken.write('what I think of you');
  await tablet.messages.clearLocalHistory(group);
  await expect.poll(() => tablet.chats.conversations).toEqual([]);
  expect(JSON.stringify([...tablet.phone.values])).not.toContain('think');
  await expect.poll(() => spoken.exists).toBe(false);
});

test('a group that was left survives a failed read, and a late response does not add it to the next account', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const { databaseService } = asha.phone.app;
  // Loads the chats before the removal, so that asha's phone has the group stored and finds out
  // about the removal with a later load.
  const leaves = async (name: string) => {
    const group = await bela.startsGroup(name, asha);
    await bela.sends(group, 'hello');
    await asha.chats.load();
    await bela.phone.app.groupRepository.removeMember(group, asha.id);
    return group;
  };
  const group = await leaves('Trip');
  await asha.chats.load();
  // Bound, because the method is replaced on its object below and would lose its "this" when
  // called on its own.
  const read = databaseService.safe.bind(databaseService);
  expectWarnings(/load failed.*stored list of chats/);
  // Lets one read at a time return its fallback, as if it had failed, and passes the others on. A
  // load must not take the missing answer for an empty list and drop the group.
  for (const question of ['getLastMessages', 'getCachedConversations']) {
    databaseService.safe = async (operation, fallback, work) =>
      operation === question ? fallback : read(operation, fallback, work);
    await asha.chats.load();
  }
  databaseService.safe = read;
  await asha.chats.load();
  expect(asha.chats.conversations).toMatchObject([{ id: group, hasLeft: true }]);

  await leaves('Trek');
  const line = holdsAnswers(/conversation_stays/, 1);
  asha.phone.setNetwork(line.network);
  const late = asha.chats.load();
  await expect.poll(line.held).toBe(1);
  await asha.account.logout();
  await asha.account.login(chitra.email, chitra.password);
  line.release();
  await late;
  // The new account is in no chat, so anything found here would come from the late load.
  expect(await databaseService.getCachedConversations()).toEqual([]);
});

test('chats and pins of the demo account survive a restart', async () => {
  const phone = new Device();
  const enter = async () => {
    const { useAuthStore, useChatsStore } = phone.app;
    useAuthStore.getState().loginAsDemo();
    await useChatsStore.getState().load();
    // Reads the state again, because an earlier snapshot would not contain the loaded chats.
    return useChatsStore.getState();
  };
  const { conversations, isLoading, setPinned } = await enter();
  expect(isLoading).toBe(false);
  // The last lines are 12, 45 and 120 minutes old, so the chats come in that order, and the person
  // wrote just the middle one.
  expect(conversations.map(({ lastMessage }) => lastMessage?.isOwn)).toEqual([false, true, false]);
  await setPinned(conversations[2]?.id ?? '', true);

  phone.start();
  const later = await enter();
  // The chat at index 2 was pinned and moves to the top. The other two keep their order.
  expect(later.conversations.map(({ id }) => id)).toEqual(
    [2, 0, 1].map((i) => conversations[i]?.id),
  );
});

test('a chat opened during a load stays in the list when the older response arrives', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const { conversationRepository } = asha.phone.app;
  const older = Promise.withResolvers<never[]>();
  const asking = vi.spyOn(conversationRepository, 'getConversations');
  asking.mockReturnValueOnce(older.promise);
  const loading = asha.chats.load({ sync: false });
  // Makes sure that the list was requested before the chat exists, so that the empty answer is out
  // of date when it arrives.
  await expect.poll(() => asking.mock.calls).toHaveLength(1);

  const chat = await bela.startsChat(asha);
  await asha.opens(chat);
  await asha.seesInList(chat, {});
  older.resolve([]);
  await loading;
  expect(asha.chats.conversations).toMatchObject([{ id: chat }]);
});
