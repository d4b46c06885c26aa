import { expect, test } from 'vitest';
import { flood, seal, texts } from '../../../test/flood';
import { holdsAnswers, online } from '../../../test/network';
import { type Person, people, person } from '../../../test/person';
import { onServer } from '../../../test/sharedDatabase';
import { expectWarnings } from '../../../test/warnings';

const syncs = ({ phone: { app } }: Person) =>
  app.messageRepository.syncLatest(app.requireSession());
const stored = async ({ phone }: Person, chat: string) =>
  (await phone.app.databaseService.getMessages(chat, 5000)).map(({ content }) => content);

test('who was away reads all chats, also when they open the last one first', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const [direct, group] = [await asha.startsChat(bela), await asha.startsGroup('Trip', bela)];
  const first = await asha.sends(direct, 'at nine');
  await flood(
    asha.phone.app,
    texts(1515, (n) => (n % 101 === 100 ? direct : group)),
  );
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
  expect(await bela.phone.app.databaseService.getUnavailableMessages()).toEqual([]);
});

test('however many wait for the same news, its receipt goes out once', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  await syncs(bela);
  const line = holdsAnswers(/get_new_messages/, 1);
  let receipts = 0;
  bela.phone.network = async (send) => {
    const answer = await line.network(send);
    if (answer.url.endsWith('mark_conversation_receipts')) receipts++;
    return answer;
  };
  const first = syncs(bela);
  await expect.poll(line.held).toBe(1);
  await asha.sends(chat, 'hello');
  const others = Array.from({ length: 8 }, () => syncs(bela));
  line.release();
  await Promise.all([first, ...others]);
  await expect.poll(() => receipts).toBeGreaterThan(0);
  await syncs(bela);
  expect(receipts).toBe(1);
});

test('another reader of the chain overtakes no message', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'before the story');
  await bela.phone.app.waitForTurn(bela.phone.app.requireSession());
  expect(await stored(bela, chat)).toEqual(['before the story']);
});

test('after more expired messages than keys can be skipped, the chat goes on', async () => {
  expectWarnings(/session with device is broken/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  await bela.sends(chat, 'hello');
  await asha.seesInList(chat, { unreadCount: 1 });
  await seal(
    asha.phone.app,
    texts(1010, () => chat),
  );
  // She hears nothing of the new session, and goes on with the old one.
  asha.phone.app.userChannel.stop();
  await asha.sends(chat, 'one');
  const asked = () =>
    onServer((query) =>
      query(`select from public.messages where conversation_id = $1 and message_type = 'control'`, [
        chat,
      ]),
    );
  await expect.poll(asked).toHaveLength(1);
  await asha.sends(chat, 'two');
  asha.phone.app.userChannel.start(asha.id);
  await bela.sees(chat, 'hello', 'one', expect.stringContaining("couldn't be decrypted"));
  bela.phone.waits(30_000);
  await asha.sends(chat, 'three');
  await bela.sees(chat, 'hello', 'one', 'two', 'three');
});

test('a row that fails again and again holds up no others', async () => {
  expectWarnings(/passed over/);
  const [asha, bela] = [await person('asha'), await person('bela')];
  const [direct, group] = [await asha.startsChat(bela), await asha.startsGroup('Trip', bela)];
  await bela.phone.app.databaseService.withConnection((database) =>
    database.execute(`CREATE TRIGGER fault BEFORE INSERT ON messages WHEN new.content = 'poison'
      BEGIN SELECT RAISE(ABORT, 'a fault of ours'); END`),
  );
  for (const text of ['before', 'poison']) await asha.sends(direct, text);
  await asha.sends(group, 'behind');
  for (let tries = 1; tries < 3; tries++) await expect(syncs(bela)).rejects.toThrow('fault');
  await syncs(bela);
  expect(await stored(bela, direct)).toEqual(['before', "This message couldn't be decrypted."]);
  expect(await stored(bela, group)).toEqual(['behind']);
});

test('what could not be fetched while the chat was open is not read, and gets its badge', async () => {
  expectWarnings(/page not loaded/);
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'one');
  await bela.chats.load();
  await asha.sends(chat, 'two');
  bela.phone.setNetwork(async (send) => {
    const response = await send();
    return response.url.includes('get_new_messages')
      ? new Response('{}', { status: 500 })
      : response;
  });
  await bela.opens(chat);
  bela.closes(chat);
  await asha.opens(chat);
  await asha.seesTicks(chat, 'read', 'sent');
  bela.phone.setNetwork(online);
  await bela.chats.load();
  await bela.seesInList(chat, { unreadCount: 1 });
});

test('rows that show nothing tell a stranger nothing', async () => {
  const [stranger, bela] = [await person('stranger'), await person('bela')];
  const chat = await stranger.startsChat(bela);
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

  await syncs(bela);
  // Neither still owed nor sent. A new session would have been warned of.
  expect(
    await bela.phone.app.databaseService.withConnection((database) =>
      database.all('SELECT * FROM owed'),
    ),
  ).toEqual([]);
  const { members } = Object(
    await stranger.phone.app.conversationRepository.getConversation(chat, stranger.id),
  );
  expect(members[0].lastDeliveredAt).toBe(members[1].lastDeliveredAt);
});

test('a tablet and a member who come after the timer was set follow it', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const group = await asha.startsGroup('Trip', bela);
  await asha.messages.setTimer(group, 3600);
  const tablet = await bela.takesTablet();
  await asha.phone.app.groupRepository.addMembers(group, [chitra.id]);
  for (const latecomer of [tablet, chitra]) {
    await latecomer.seesInList(group, {});
    await latecomer.opens(group);
    expect(latecomer.messages.chats[group]?.timerSeconds).toBe(3600);
    expect((await latecomer.sends(group, 'hello')).expiresAt).not.toBeNull();
  }

  // Against a notice that a device has read, the server's word counts for nothing.
  await onServer((query) =>
    query('update public.conversations set timer_seconds = 0 where id = $1', [group]),
  );
  await bela.chats.load();
  expect((await bela.sends(group, 'hello')).expiresAt).not.toBeNull();
});

test('a message that expires at "infinity" is not taken', async () => {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  const { id } = await asha.sends(chat, 'for ever');
  await onServer((query) =>
    query(`update public.messages set expires_at = 'infinity' where id = $1`, [id]),
  );
  await bela.chats.load();
  expect(await bela.phone.app.databaseService.getMessage(id)).toBeNull();
});
