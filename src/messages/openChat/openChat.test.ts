/*
 * Runs whole apps against each other: people with a phone each write, open chats, go offline,
 * restart or log out, and the tests check what their screens and databases then hold. Most steps
 * wait for a state to appear, because changes reach the other phone in their own time. Network
 * answers are held back with promises where a test needs a certain order, such as leaving a chat
 * before the backend responds. The demo tests use a single device without a second person.
 */
import { expect, test, vi } from 'vitest';
import { Device } from '../../../test/device';
import { countMessages, remembers, storedOn } from '../../../test/history';
import { offline, online } from '../../../test/network';
import { people, person } from '../../../test/person';
import { allowWarnings } from '../../../test/warnings';
import { after, messageWith } from '../message.fixture';

/**
 * Both ends are included: from 2 to 4 gives '2', '3' and '4'.
 */
const numbered = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, i) => `${from + i}`);

test('after a long absence, scrolling up loads every message, and a cleared chat stays empty', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, '1');
  await bela.opens(chat);
  await bela.sees(chat, '1');
  bela.closes(chat);
  // Going offline with the chat closed means that messages 2 to 55 are all missed, more than the
  // 50 that a chat shows at first.
  bela.phone.setNetwork(offline);
  for (const text of numbered(2, 55)) await asha.sends(chat, text);

  bela.phone.setNetwork(online);
  await bela.opens(chat);
  const shown = () => bela.messages.chats[chat];
  while (shown()?.hasMore) await bela.messages.loadOlder(chat);
  await bela.sees(chat, ...numbered(1, 55));

  await bela.messages.clearLocalHistory(chat);
  // Without any texts, this expects an empty chat.
  await bela.sees(chat);
  // The restart shows that clearing is remembered on the device and not only in memory.
  await bela.restarts();
  bela.startsApp();
  await bela.opens(chat);
  await asha.sends(chat, 'still there?');
  await bela.sees(chat, 'still there?');
  // If this were true, scrolling up could bring the cleared messages back.
  expect(shown()?.hasMore).toBe(false);
});

test('a chat that is cleared right after writing stays empty', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  asha.phone.app.userChannel.stop();
  await asha.sends(chat, 'forget it');
  await asha.messages.clearLocalHistory(chat);
  // Loading the list and opening the chat again are the two ways by which the cleared message
  // could return.
  await asha.chats.load();
  await asha.opens(chat);
  await asha.sees(chat);
});

test('after a night offline, messages arrive as soon as there is a connection', async () => {
  allowWarnings(/permission denied|Unauthorized/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  // The app is not running when the message is sent, so it has to fetch it later.
  bela.phone.kill();
  await asha.sends(chat, 'good morning');

  bela.phone.setNetwork(offline);
  bela.phone.clockAheadMs = 9 * 3_600_000;
  bela.phone.start();
  // Not awaited, because there is no connection. The next line waits until the stored account is
  // known.
  void bela.account.initialize();
  await expect.poll(() => bela.account.user).not.toBeNull();
  bela.startsApp();
  // From here on, the client drops the old token.
  bela.phone.clockAheadMs += 30_000;
  const { data } = await bela.phone.app.supabase.auth.getSession();
  // The person is still logged in here, but the client has no session. Nothing below logs in
  // again, so the app has to recover by itself once it is online.
  expect(data.session).toBeNull();
  bela.phone.setNetwork(online);
  await bela.seesInList(chat, { lastMessage: { content: 'good morning' } });
});

test('a chat that was opened on a full phone loads by itself when there is space again', async () => {
  allowWarnings(/not opened/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'hello');
  await bela.seesInList(chat, { lastMessage: { content: 'hello' } });
  const { databaseService } = bela.phone.app;
  // Every access to the database fails until the mock is restored, as if it could not be opened.
  const full = vi.spyOn(databaseService, 'db').mockRejectedValue(new Error('not opened'));
  await expect(bela.opens(chat)).rejects.toThrow('not opened');
  full.mockRestore();
  // The chat is not opened a second time. The first attempt failed, and only time passes before
  // the message has to appear.
  bela.phone.waits(10_000);
  await bela.sees(chat, 'hello');
});

test('stored messages count as read, even if the person leaves before a slow backend responds', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  await asha.sends(chat, 'hello');
  await bela.seesInList(chat, { unreadCount: 1 });
  const answers = Promise.withResolvers<void>();
  // Holds back every request until the promise is resolved.
  bela.phone.setNetwork((send) => answers.promise.then(send));
  const opening = bela.opens(chat);
  // The count falls to 0 while no request can get out, so it comes from what is stored on the
  // phone.
  await bela.seesInList(chat, { unreadCount: 0 });
  // The order matters: the chat is closed first, then the backend responds, and the other side
  // must still get its read ticks.
  bela.closes(chat);
  answers.resolve();
  await opening;
  await asha.seesTicks(chat, 'read');
});

test('the unread line is above the first missed message, however the chat is opened', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  // Gives the text of the message below the line and the number of unread ones, such as ['2', 2],
  // or nothing when there is no line.
  const unread = () => {
    const { unread, messages = [] } = bela.messages.chats[chat] ?? {};
    return unread && [messages.find(({ id }) => id === unread.firstId)?.content, unread.count];
  };
  const first = await asha.sends(chat, '1');
  await asha.sends(chat, '2');
  await bela.seesInList(chat, { unreadCount: 2 });
  // Deleting the first message for everyone moves the start of the unread part to '2' and lowers
  // the count to 1.
  await asha.messages.deleteMessage(first, true);
  await bela.seesInList(chat, { unreadCount: 1 });
  bela.phone.kill();
  await asha.sends(chat, '3');

  // Opens the chat like a notification does, before the chat list is loaded.
  await bela.restarts();
  await bela.opens(chat);
  // '2' was missed before the restart and '3' while the app was not running, which makes two.
  expect(unread()).toEqual(['2', 2]);
  bela.startsApp();
  await asha.sends(chat, 'live');
  // The deleted message keeps its place but has no content, hence undefined.
  await bela.sees(chat, undefined, '2', '3', 'live');
  await bela.seesInList(chat, { unreadCount: 0 });
  // Messages that arrive while the chat is open are read at once. They neither move the line nor
  // raise its count.
  expect(unread()).toEqual(['2', 2]);

  bela.phone.setInForeground(false);
  await asha.sends(chat, '4');
  await bela.seesInList(chat, { unreadCount: 1 });
  bela.phone.setInForeground(true);
  // Coming back to the foreground counts as opening anew: the line now stands above what was
  // missed in the meantime.
  await expect.poll(unread).toEqual(['4', 1]);
});

test('after a jump far back, newest messages that load slowly do not move the chat', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await remembers(asha, chat, 2500);
  const answers = Promise.withResolvers<void>();
  asha.phone.setNetwork((send) => answers.promise.then(send));
  const opening = asha.opens(chat);
  const shown = () => asha.messages.chats[chat];
  // These 50 come from the device, since the network does not answer yet.
  await expect.poll(() => shown()?.messages.length).toBe(50);
  const [first] = await storedOn<{ id: string }>(
    asha,
    'SELECT id FROM messages ORDER BY created_at LIMIT 1',
  );
  await asha.messages.jumpTo(chat, String(first?.id));
  // With the focus cleared, the mark on the message is gone before the newest page arrives, so it
  // cannot be what keeps the chat in place.
  asha.messages.clearFocus(chat);
  answers.resolve();
  await opening;
  // Taking over the late page would replace the oldest message at index 0 and set hasNewer to
  // false.
  expect(shown()).toMatchObject({ messages: { 0: { id: first?.id } }, hasNewer: true });
});

test('a blocked sender sees that they may not write, instead of a connection error', async () => {
  allowWarnings(/send failed/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.phone.app.conversationRepository.blockUser(asha.id);
  // Sending does not throw. It returns the stored message with its failed status and the reason to
  // show.
  expect(await asha.sends(chat, 'hello')).toMatchObject({
    status: 'failed',
    refusal: 'You cannot send messages to this person.',
  });
});

test('fake events from members on the topic of a conversation change nothing that is stored', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const { id } = await asha.sends(chat, 'hello');
  await asha.opens(chat);
  // In the background, opening the chat does not mark it as read. The unread count at the end
  // relies on this.
  bela.phone.setInForeground(false);
  await bela.opens(chat);
  await bela.sees(chat, 'hello');

  const { LiveTopic } = asha.phone.app;
  // The app leaves its own topic first, because the next line joins one of the same name.
  asha.closes(chat);
  const topic = new LiveTopic(`conversation:${chat}`, {});
  // Repeated, because Bela may join the topic later.
  const forge = () => {
    // A payload that is not an object is treated as an empty one, so it has no user id and is
    // dropped.
    topic.broadcast('receipt', null as never);
    topic.broadcast('message.deleted', { id });
    topic.broadcast('message.new', { id: crypto.randomUUID(), ciphertext: 'forged' });
    // Times are compared as strings, so '9999' would win against any real one.
    topic.broadcast('receipt', { user_id: bela.id, kind: 'read', at: '9999' });
    topic.broadcast('typing', { userId: asha.id, typing: true });
    return bela.messages.chats[chat]?.typing;
  };
  // Each poll sends the whole series again. Typing comes last in it, so its arrival is the sign
  // that the topic is joined and the other events were sent before.
  await expect.poll(forge).toHaveProperty(asha.id);
  await bela.sees(chat, 'hello');
  await bela.seesInList(chat, { unreadCount: 1 });
});

test('a missing chat is shown as unavailable, and a removed member leaves the topic of the group', async () => {
  const [asha, bela, chandra] = await people('asha', 'bela', 'chandra');
  const isUnavailable = (chat: string) => () => bela.messages.chats[chat]?.isUnavailable;
  // One id is malformed and the other is a valid UUID that belongs to no chat. Both must end the
  // same way.
  for (const chat of ['cut-off', crypto.randomUUID()]) {
    await bela.opens(chat);
    expect(isUnavailable(chat)()).toBe(true);
  }

  const group = await asha.startsGroup('Hills', bela, chandra);
  await bela.opens(group);
  expect(isUnavailable(group)()).toBe(false);
  // The state is part of the text, so a topic that is still joining does not match.
  const topics = () =>
    bela.phone.app.supabase.getChannels().map(({ subTopic, state }) => `${subTopic} ${state}`);
  await expect.poll(topics).toContain(`conversation:${group} joined`);
  const { groupRepository } = asha.phone.app;
  await groupRepository.removeMember(group, bela.id);
  await expect.poll(topics).not.toContain(`conversation:${group} joined`);
  // Unlike a missing chat, a group that the person has left stays readable: the record is kept,
  // without members.
  expect(bela.messages.chats[group]).toMatchObject({
    isUnavailable: false,
    conversation: { hasLeft: true, members: [] },
  });
  await groupRepository.addMembers(group, [bela.id]);
  // Being added again has to bring the topic back without reopening the chat.
  await expect.poll(topics).toContain(`conversation:${group} joined`);
});

test('the ticks in a group stay as they were when the person left it', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const group = await bela.startsGroup('Hills', asha);
  await Promise.all([asha.opens(group), bela.opens(group)]);
  await asha.sends(group, 'hello');
  // The message is read before the removal. Afterwards the group has no members left from whom the
  // ticks could be worked out.
  await asha.seesTicks(group, 'read');
  await bela.phone.app.groupRepository.removeMember(group, asha.id);
  await asha.seesInList(group, { hasLeft: true });
  // The ticks have to survive both a fresh answer from the backend and a restart from storage.
  await asha.chats.load();
  await asha.restarts();
  asha.startsApp();
  await asha.opens(group);
  await asha.seesTicks(group, 'read');
});

test('a receipt that arrives while its chat is loading is not lost', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  await asha.sends(chat, 'hello');
  await asha.seesTicks(chat, 'delivered');
  const [isAsked, hasRead] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  asha.phone.setNetwork(async (send) => {
    // The answer is fetched before it is held, so it describes the chat as it was before Bela read
    // the message.
    const answer = await send();
    if (answer.url.includes('/conversations') && answer.url.includes(chat)) {
      isAsked.resolve();
      await hasRead.promise;
    }
    return answer;
  });
  // After this change, Asha's device loads the open chat again.
  await bela.startsGroup('Hills', asha);
  await isAsked.promise;
  await bela.opens(chat);
  // These ticks come from the live receipt, as the answer of the backend is still held.
  await asha.seesTicks(chat, 'read');

  const { conversation } = asha.messages.chats[chat] ?? {};
  hasRead.resolve();
  // A different object shows that the late answer has been applied. Only then does the last check
  // prove that the old data did not undo the receipt.
  await expect.poll(() => asha.messages.chats[chat]?.conversation).not.toBe(conversation);
  await asha.seesTicks(chat, 'read');
});

test('a chat that is closed while it is loading stays closed', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  // Not awaited, so that the chat closes in the middle of opening.
  const opening = asha.opens(chat);
  asha.closes(chat);
  await opening;
  const topics = asha.phone.app.supabase.getChannels().map(({ subTopic }) => subTopic);
  // Opening goes on after the close, and must not join the topic at its end.
  expect(topics).not.toContain(`conversation:${chat}`);
  expect(asha.chats.openConversationId).toBeNull();
});

test('nothing of one account is shown or stored for the next one', async () => {
  allowWarnings(/Not signed in|The database is closed/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  await bela.sends(chat, 'for asha');
  await asha.sees(chat, 'for asha');
  const answers = Promise.withResolvers<void>();
  asha.phone.setNetwork(async (send) => {
    // The request goes out under the first account, but its answer is kept until the next one is
    // logged in.
    const answer = await send();
    await answers.promise;
    return answer;
  });
  const late = [asha.opens(chat), asha.chats.load()];
  // There have to be older messages to load before the next line asks for them.
  await expect.poll(() => asha.messages.chats[chat]?.hasMore).toBe(true);
  late.push(asha.messages.loadOlder(chat));
  const { openDraft, useChatPrefsStore } = asha.phone.app;
  const draft = openDraft(chat);
  draft.change('not sent');
  draft.save();
  await new Promise((resolve) => setTimeout(resolve, 200));
  // Lets the requests of the logout through. Those made earlier still wait for their answers.
  asha.phone.setNetwork(online);
  await asha.account.logout();
  draft.save(); // As when its screen closes.
  asha.account.loginAsDemo();
  answers.resolve();
  // Requests of the old account may fail after the logout, so this waits for their end and not for
  // their success.
  await Promise.allSettled(late);
  expect(asha.messages.chats).toEqual({});
  expect(useChatPrefsStore.getState().drafts).toEqual({});
  await asha.chats.load();
  const { databaseService } = asha.phone.app;
  // Checks the list in memory and the one in the database. Each must hold exactly three chats, all
  // from the demo.
  for (const chats of [asha.chats.conversations, await databaseService.getCachedConversations()])
    expect(chats?.map(({ id }) => id.startsWith('demo'))).toEqual([true, true, true]);
});

test('an expired message disappears on both sides, also from open screens', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  await bela.opens(chat);
  // Long enough for the message to be seen on a busy machine.
  await asha.messages.setTimer(chat, 6);
  // The timer has to reach Bela's phone first, or the message would be sent without it.
  await expect.poll(() => bela.messages.chats[chat]?.timerSeconds).toBe(6);
  await bela.sends(chat, 'for your eyes only');
  await asha.seesInList(chat, { lastMessage: { preview: 'for your eyes only' } });
  // When the text is gone, the notice about the timer is the last message again. It is also the
  // one message counted below.
  for (const somebody of [asha, bela])
    await somebody.seesInList(chat, { lastMessage: { messageType: 'system' } });
  expect(asha.messages.chats[chat]?.messages).toHaveLength(1);
  expect(bela.messages.chats[chat]?.messages).toHaveLength(1);
});

test('while offline, expired messages are hidden, and they are deleted once the time of the server is known', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  await asha.messages.setTimer(chat, 3600);
  await asha.sends(chat, 'for an hour');
  asha.phone.setNetwork(offline);
  await asha.restarts();
  // Opening may fail without a connection. What is stored has to be shown anyway.
  await asha.opens(chat).catch(() => {});
  await asha.sees(chat, 'Disappearing messages: 1 hour', 'for an hour');
  // Two hours ahead puts the device's clock past the timer of one hour.
  asha.phone.clockAheadMs = 2 * 3_600_000;
  await asha.chats.refreshLocal();
  await asha.sees(chat, 'Disappearing messages: 1 hour');
  // The notice and the expired text are both still stored: the device's own clock only hides a
  // message.
  expect(await countMessages(asha)).toBe(2);

  // Sets the expiry of every row, the notice included, which is why the count below reaches 0.
  await storedOn(asha, `UPDATE messages SET expires_at = '2020-01-01T00:00:00.000Z'`);
  asha.phone.setNetwork(online);
  // The result is not needed, only a response from the server. Supabase sends a query only once it
  // is awaited.
  await asha.phone.app.supabase.from('blocks').select();
  await expect.poll(() => countMessages(asha)).toBe(0);
});

test('in the demo, expired messages are deleted by the clock of the device', async () => {
  const phone = new Device();
  const { useAuthStore, useChatsStore, useMessagesStore, databaseService } = phone.app;
  useAuthStore.getState().loginAsDemo();
  await useChatsStore.getState().load();
  const chat = useChatsStore.getState().conversations[0]?.id ?? '';
  const { open, setTimer, send } = useMessagesStore.getState();
  await open(chat);
  await setTimer(chat, 3600);
  const { id } = await send(chat, { t: 'text', body: 'for an hour' });
  const isShown = () =>
    useMessagesStore.getState().chats[chat]?.messages.some((message) => message.id === id);
  expect(isShown()).toBe(true);
  phone.clockAheadMs = 2 * 3_600_000;
  await useChatsStore.getState().refreshLocal();
  // In contrast to the test above, the message is gone from the database too, without any server
  // time.
  expect([isShown(), await databaseService.getMessage(id)]).toEqual([false, null]);
});

test('in the demo, new messages are shown as read by everybody', async () => {
  const phone = new Device();
  const { useAuthStore, useChatsStore, useMessagesStore, messageRepository } = phone.app;
  useAuthStore.getState().loginAsDemo();
  await useChatsStore.getState().load();
  for (const { id, members } of useChatsStore.getState().conversations) {
    const message = await useMessagesStore.getState().send(id, { t: 'text', body: 'hello' });
    // The status is worked out from the members of the chat, so each demo chat is tried with its
    // own.
    expect(messageRepository.statusFor(message, members, message.senderUserId)).toBe('read');
  }
});

test('after a jump far back, a chat loads in both directions, and sending returns to the newest messages', async () => {
  const phone = new Device();
  const { databaseService, useAuthStore, useMessagesStore } = phone.app;
  useAuthStore.getState().loginAsDemo();
  const ids = numbered(1, 2500);
  await databaseService.saveMessages(
    ids.map((id, i) => messageWith({ id, content: id, createdAt: after(i) })),
  );
  const { open, jumpTo, loadOlder, loadNewer, send } = useMessagesStore.getState();
  const shown = () => useMessagesStore.getState().chats.chat;
  const texts = () => shown()?.messages.map(({ content }) => content);

  await open('chat');
  expect(texts()).toEqual(numbered(2451, 2500));
  // Message 100 exists, but in another chat, so the jump is refused.
  expect(await jumpTo('other chat', '100')).toBe(false);
  expect(await jumpTo('chat', '100')).toBe(true);
  expect(shown()).toMatchObject({ focusMessageId: '100', hasMore: true, hasNewer: true });
  // The jump loads 20 messages before the target and 1,999 after it.
  expect(texts()).toEqual(numbered(80, 2099));
  await loadOlder('chat');
  await loadNewer('chat');
  // This adds 50 older messages, 30 to 79, and 199 newer ones, 2100 to 2298.
  expect(texts()).toEqual(numbered(30, 2298));
  await send('chat', { t: 'text', body: 'new' });
  // Messages 2299 to 2450 were never loaded. The chat drops the old part, because joining both
  // would leave a gap.
  expect(texts()).toEqual([...numbered(2451, 2500), 'new']);
  // Otherwise the chat would scroll to this message when it is loaded again.
  expect(shown()?.focusMessageId).toBeNull();
  await jumpTo('chat', '2000');
  const marks: unknown[] = [];
  useMessagesStore.subscribe(({ chats }) => marks.push(chats.chat?.focusMessageId));
  await jumpTo('chat', '2000');
  // A second jump to the same message first clears the mark and then sets it. Otherwise the value
  // would not change and subscribers could not notice the jump.
  expect(marks).toEqual([null, '2000']);
  while (shown()?.hasNewer) await loadNewer('chat');
  // Again the part starts 20 before the target, at 1980, and now reaches the message sent above.
  expect(texts()).toEqual([...numbered(1980, 2500), 'new']);
});
