/*
 * Checks how a phone catches up on new messages from all its chats, using simulated people who
 * share one backend. A test lets one person send while the other's phone is behind, faulty or
 * offline, and then loads the rest by a direct sync, by opening a chat or by loading the chat
 * list. Results are read from what the person sees, from the phone's own database or from the
 * server's tables. Most cases depend on the order of steps, because the devices of two people
 * share one key chain for all their chats.
 */
import { expect, test } from 'vitest';
import { flood, seal, texts } from '../../../test/flood';
import { holdsAnswers, online } from '../../../test/network';
import { type Person, people, person } from '../../../test/person';
import { onServer } from '../../../test/sharedDatabase';
import { expectWarnings } from '../../../test/warnings';

const syncs = ({ phone: { app } }: Person) =>
  app.messageRepository.syncLatest(app.requireSession());
/**
 * Reads only what the phone has stored, so a test can check a chat that was never opened.
 */
const stored = async ({ phone }: Person, chat: string) =>
  (await phone.app.databaseService.getMessages(chat, 5000)).map(({ content }) => content);

test('after an absence, the messages of all chats are loaded, even if the last chat is opened first', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const [direct, group] = [await asha.startsChat(bela), await asha.startsGroup('Trip', bela)];
  const first = await asha.sends(direct, 'at nine');
  // The numbers 100, 201 and so on up to 1514 go to the direct chat, which makes 15, and the other
  // 1500 go to the group. With 'at nine', the direct chat has 16 messages.
  await flood(
    asha.phone.app,
    texts(1515, (n) => (n % 101 === 100 ? direct : group)),
  );
  // The edit and the reaction come after the flood, so they show on the first message only if
  // everything in between was processed, too.
  await asha.messages.edit(first, 'at ten');
  await asha.messages.react(first, '👍');

  await bela.opens(direct);
  expect(bela.messages.chats[direct]?.messages).toHaveLength(16);
  expect(bela.messages.chats[direct]?.messages[0]).toMatchObject({
    content: 'at ten',
    senderName: 'asha',
    reactions: [{ emoji: '👍' }],
  });
  expect(await stored(bela, group)).toHaveLength(1500);
  // An entry here would mean that a key was skipped or used out of order while the two chats were
  // loaded together.
  expect(await bela.phone.app.databaseService.getUnavailableMessages()).toEqual([]);
});

test('several syncs at the same time send only one receipt for a new message', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  // Runs before the network is replaced, so its requests are neither held nor counted.
  await syncs(bela);
  const line = holdsAnswers(/get_new_messages/, 1);
  let receipts = 0;
  bela.phone.network = async (send) => {
    const answer = await line.network(send);
    if (answer.url.endsWith('mark_conversation_receipts')) receipts++;
    return answer;
  };
  const first = syncs(bela);
  // Waits until the first sync is stuck on its answer. Then 'hello' and the eight other syncs all
  // fall into the time while that round is still running.
  await expect.poll(line.held).toBe(1);
  await asha.sends(chat, 'hello');
  const others = Array.from({ length: 8 }, () => syncs(bela));
  line.release();
  await Promise.all([first, ...others]);
  // A sync doesn't wait for its receipts to be sent, so the count may still be zero when all the
  // promises have settled. The further sync below gives a second receipt the chance to show up.
  await expect.poll(() => receipts).toBeGreaterThan(0);
  await syncs(bela);
  expect(receipts).toBe(1);
});

test('other readers of the same key chain wait until earlier messages are stored', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'before the story');
  // Resolves only when the message is decrypted and stored, so the next line needs no polling.
  await bela.phone.app.waitForTurn(bela.phone.app.requireSession());
  expect(await stored(bela, chat)).toEqual(['before the story']);
});

test('a chat continues after more expired messages than the key chain can skip', async () => {
  expectWarnings(/session with device is broken/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  await bela.sends(chat, 'hello');
  await asha.seesInList(chat, { unreadCount: 1 });
  // Sealing uses up 1010 keys of the chain but sends nothing. To Bela, it looks as if that many
  // messages had expired before she could load them.
  await seal(
    asha.phone.app,
    texts(1010, () => chat),
  );
  // Asha is not notified of the new session, and continues with the old one.
  asha.phone.app.userChannel.stop();
  await asha.sends(chat, 'one');
  const asked = () =>
    onServer((query) =>
      query(`select from public.messages where conversation_id = $1 and message_type = 'control'`, [
        chat,
      ]),
    );
  // Bela's control message proves that she has noticed the broken session. Only then is 'two'
  // sent, still with the old session, because Asha's channel is stopped.
  await expect.poll(asked).toHaveLength(1);
  await asha.sends(chat, 'two');
  asha.phone.app.userChannel.start(asha.id);
  await bela.sees(chat, 'hello', 'one', expect.stringContaining("couldn't be decrypted"));
  bela.phone.waits(30_000);
  await asha.sends(chat, 'three');
  // The placeholder of 'two' must be replaced in its old place, between 'one' and 'three'.
  await bela.sees(chat, 'hello', 'one', 'two', 'three');
});

test('a message that fails again and again does not block others', async () => {
  expectWarnings(/gave up on an unreadable message/);
  const [asha, bela] = [await person('asha'), await person('bela')];
  const [direct, group] = [await asha.startsChat(bela), await asha.startsGroup('Trip', bela)];
  // The trigger matches the text, so it stops the message itself but not the placeholder that is
  // stored after giving up.
  await bela.phone.app.databaseService.withConnection((database) =>
    database.execute(`CREATE TRIGGER fault BEFORE INSERT ON messages WHEN new.content = 'poison'
      BEGIN SELECT RAISE(ABORT, 'a fault of ours'); END`),
  );
  for (const text of ['before', 'poison']) await asha.sends(direct, text);
  await asha.sends(group, 'behind');
  // Each of these two syncs retries the rows one by one, fails at 'poison' and throws before it
  // reaches 'behind'. The third try reaches the limit of 3, so the next sync stores a placeholder
  // and goes on.
  for (let tries = 1; tries < 3; tries++) await expect(syncs(bela)).rejects.toThrow('fault');
  await syncs(bela);
  expect(await stored(bela, direct)).toEqual(['before', "This message couldn't be decrypted."]);
  expect(await stored(bela, group)).toEqual(['behind']);
});

test('messages that could not be loaded while the chat was open stay unread and count in the badge', async () => {
  expectWarnings(/page not loaded/);
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'one');
  // Loads 'one' while the network still works, so only 'two' is affected by the failure.
  await bela.chats.load();
  await asha.sends(chat, 'two');
  // The request still reaches the backend, and only its answer is replaced by an error. All other
  // requests, such as those for receipts, work as usual.
  bela.phone.setNetwork(async (send) => {
    const response = await send();
    return response.url.includes('get_new_messages')
      ? new Response('{}', { status: 500 })
      : response;
  });
  await bela.opens(chat);
  bela.closes(chat);
  await asha.opens(chat);
  // A read receipt reaches only as far as the history that is loaded, so 'one' is read while 'two'
  // stays at sent.
  await asha.seesTicks(chat, 'read', 'sent');
  bela.phone.setNetwork(online);
  await bela.chats.load();
  await bela.seesInList(chat, { unreadCount: 1 });
});

test('a stranger gets no receipt for messages that are not shown', async () => {
  const [stranger, bela] = [await person('stranger'), await person('bela')];
  const chat = await stranger.startsChat(bela);
  // The target is a random id that belongs to no message, so the reaction has nothing to appear
  // on.
  const payload = { t: 'reaction', target: crypto.randomUUID(), emoji: '👍' } as const;
  const [readable, junk] = await seal(stranger.phone.app, [
    { chat, payload },
    { chat, payload },
  ]);
  if (!readable || !junk) throw new Error('Nothing was sealed.');
  // A slot of a session that does not exist.
  const slot = Buffer.alloc(89, 1).toString('base64url');
  const k = { [String(bela.account.deviceId)]: slot };
  junk.p_ciphertext = JSON.stringify({ ...JSON.parse(junk.p_ciphertext), k });
  for (const row of [readable, junk])
    await stranger.phone.app.supabase.rpc('send_message', row).throwOnError();

  // Both rows are hidden and the stranger has no shown message in this chat, so the unreadable one
  // must not start a repair of the session, which would send a reply.
  await syncs(bela);
  // No receipt is pending or sent. A new session would have logged a warning.
  expect(
    await bela.phone.app.databaseService.withConnection((database) =>
      database.all('SELECT * FROM owed'),
    ),
  ).toEqual([]);
  const { members } = Object(
    await stranger.phone.app.conversationRepository.getConversation(chat, stranger.id),
  );
  // A receipt from Bela would move her time away from the stranger's. The order of the two members
  // doesn't matter for this.
  expect(members[0].lastDeliveredAt).toBe(members[1].lastDeliveredAt);
});

test('a tablet and a member who are added after the timer was set use it, too', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const group = await asha.startsGroup('Trip', bela);
  await asha.messages.setTimer(group, 3600);
  const tablet = await bela.takesTablet();
  await asha.phone.app.groupRepository.addMembers(group, [chitra.id]);
  for (const latecomer of [tablet, chitra]) {
    // Checks no property and only waits until the group has arrived on the device.
    await latecomer.seesInList(group, {});
    await latecomer.opens(group);
    expect(latecomer.messages.chats[group]?.timerSeconds).toBe(3600);
    expect((await latecomer.sends(group, 'hello')).expiresAt).not.toBeNull();
  }

  // A device that has read the notice ignores a different timer from the server.
  await onServer((query) =>
    query('update public.conversations set timer_seconds = 0 where id = $1', [group]),
  );
  await bela.chats.load();
  // A timer of 0 seconds would leave the message without an expiry, so null here would mean that
  // the server's value had won.
  expect((await bela.sends(group, 'hello')).expiresAt).not.toBeNull();
});

test('a message that expires at "infinity" is rejected', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  const { id } = await asha.sends(chat, 'for ever');
  // PostgreSQL accepts 'infinity' as a timestamp, but JavaScript cannot parse it as a date.
  await onServer((query) =>
    query(`update public.messages set expires_at = 'infinity' where id = $1`, [id]),
  );
  await bela.chats.load();
  expect(await bela.phone.app.databaseService.getMessage(id)).toBeNull();
});
