import type { Row } from '@schema';
import { expect, test, vi } from 'vitest';
import { countMessages, storedOn } from '../../test/history';
import { holdsAnswers, offline, online, refuses } from '../../test/network';
import { type Person, people, person } from '../../test/person';
import { onServer } from '../../test/sharedDatabase';
import { allowWarnings, expectWarnings } from '../../test/warnings';

const HOUR_MS = 3_600_000;
const NO_NAMES = new Map<string, string>();

const repositoryOf = ({ phone }: Person) => phone.app.messageRepository;
const sessionOf = ({ phone }: Person) => phone.app.requireSession();
const syncs = (person: Person, chat: string) =>
  repositoryOf(person).syncLatest(sessionOf(person), [chat]);
const loads = (person: Person, chat: string, before?: string) =>
  repositoryOf(person).loadPage(sessionOf(person), chat, NO_NAMES, before);
const textsOf = async (person: Person, chat: string) =>
  (await loads(person, chat)).messages.map(({ content }) => content);

async function writes(person: Person, chat: string, ...texts: string[]) {
  for (const text of texts) expect((await person.sends(chat, text)).status).toBe('sent');
}

/** Rows that nobody can read. */
async function insertRows(
  { phone }: Person,
  chat: string,
  count: number,
  type: Row<'messages'>['message_type'],
  messageId?: string,
) {
  const row = {
    p_conversation_id: chat,
    p_sender_device_id: phone.app.requireSession().deviceId,
    p_ciphertext: '{}',
    p_message_type: type,
  };
  for (let n = 0; n < count; n++)
    await phone.app.supabase
      .rpc('send_message', { ...row, p_id: messageId ?? crypto.randomUUID() })
      .throwOnError();
}

test('a phone that dies at any moment of catching up has every message once', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const texts: string[] = [];
  for (let step = 0, died = true; died; step += 13) {
    bela.phone.kill();
    texts.push(`one ${step}`, `two ${step}`);
    await writes(asha, chat, ...texts.slice(-2));
    await bela.restarts();
    died = await bela.phone.diesAt(step, () => syncs(bela, chat));
  }
  await bela.restarts();
  expect((await textsOf(bela, chat)).slice(-50)).toEqual(texts.slice(-50));
});

test('what a phone that dies was sending is sent once, at its next start', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  for (let step = 1, died = true; died; step += 2) {
    died = await asha.phone.diesAt(step, () => asha.sends(chat, `after ${step}`));
    await asha.restarts();
    asha.startsApp();
    await asha.opens(chat);
    const [last] = asha.messages.chats[chat]?.messages.slice(-1) ?? [];
    if (last) await bela.seesInList(chat, { lastMessage: { content: last.content } });
  }
  const texts = asha.messages.chats[chat]?.messages.map(({ content }) => content) ?? [];
  expect(texts.length).toBeGreaterThan(5);
  await bela.sees(chat, ...texts);
});

test('what was being sent long before the start waits for the person, unless the server has it', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await Promise.all([asha.opens(chat), bela.opens(chat)]);
  const line = holdsAnswers(/send_message/);
  asha.phone.setNetwork(async (send) => {
    const answer = await line.network(send);
    return answer.url.includes('/get_new_messages') ? offline(send) : answer;
  });
  for (const text of ['arrived', 'waiting']) void asha.sends(chat, text);
  await bela.sees(chat, 'arrived');
  await asha.sees(chat, 'arrived', 'waiting');
  await asha.phone.app.databaseService.withConnection((database) =>
    database.execute("UPDATE messages SET created_at = '2026-01-01T08:00:00.00' || rowid || 'Z'"),
  );
  // What this run is sending is left alone.
  await asha.opens(chat);
  await asha.seesTicks(chat, 'sending', 'sending');

  asha.phone.kill();
  asha.phone.setNetwork(online);
  await asha.restarts();
  asha.startsApp();
  await asha.opens(chat);
  await asha.seesTicks(chat, 'read', 'failed');
});

test('what is cut off because the person leaves the app goes on when they are back', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  for (const one of [asha, bela]) await one.opens(chat);
  expectWarnings(/send failed/);
  asha.phone.setInForeground(false);
  asha.phone.setNetwork(offline);
  expect((await asha.sends(chat, 'hello')).status).toBe('sending');
  asha.phone.setNetwork(online);
  asha.phone.setInForeground(true);
  await bela.sees(chat, 'hello');
});

test('a change of a message that is on its way comes after it, and may arrive twice', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const [chat, other] = [await asha.startsChat(bela), await asha.startsGroup('Trip', bela)];
  for (const one of [asha, bela]) await one.opens(chat);
  const line = Promise.withResolvers<void>();
  let requests = 0;
  asha.phone.setNetwork((send) => (requests++ === 0 ? line.promise.then(send) : send()));
  const sending = asha.sends(chat, 'hello');
  await asha.sees(chat, 'hello');
  const [message] = asha.messages.chats[chat]?.messages ?? [];
  if (!message) throw new Error('not shown');
  const reacting = asha.messages.react(message, '👍');
  await asha.sends(other, 'meanwhile');
  asha.phone.setNetwork((send) => send().then(send));
  line.resolve();
  await Promise.all([sending, reacting]);
  await expect
    .poll(() => bela.messages.chats[chat]?.messages)
    .toMatchObject([{ content: 'hello', reactions: [{ userId: asha.id, emoji: '👍' }] }]);
});

test('reading back goes on behind a page of reactions, to the first message', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await writes(asha, chat, 'hello', 'you');
  await insertRows(asha, chat, 55, 'reaction');
  // What was written before is not for this device, but it shows that something was.
  const { messages, hasMore } = await loads(await bela.takesTablet(), chat);
  expect(messages.map(({ messageType }) => messageType)).toEqual(['unavailable', 'unavailable']);
  expect(hasMore).toBe(false);
});

test('a message that cannot be stored is not confirmed, and comes again', async () => {
  allowWarnings(/disk is full/); // Live, it may come before the sync.
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  const { databaseService } = bela.phone.app;
  const run = (sql: string) => databaseService.withConnection((database) => database.execute(sql));
  await run(`CREATE TRIGGER full BEFORE INSERT ON messages
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  await writes(asha, chat, 'hello');
  await expect(syncs(bela, chat)).rejects.toThrow('full');
  await asha.seesTicks(chat, 'sent');
  await run('DROP TRIGGER full');
  expect(await textsOf(bela, chat)).toEqual(['hello']);
  await asha.seesTicks(chat, 'delivered');
});

test('a message for which this device has no room is not sent either', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  const { databaseService } = asha.phone.app;
  const run = (sql: string) => databaseService.withConnection((database) => database.execute(sql));
  await run(`CREATE TRIGGER full BEFORE INSERT ON messages
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  await expect(asha.sends(chat, 'hello')).rejects.toThrow('full');
  await run('DROP TRIGGER full');
  await asha.sends(chat, 'hello again');
  await bela.sees(chat, 'hello again');
});

test('when a device is full after sending, the message counts as on its way, and then as sent', async () => {
  expectWarnings(/send failed.*full/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  asha.phone.app.userChannel.stop();
  const { databaseService } = asha.phone.app;
  const run = (sql: string) => databaseService.withConnection((database) => database.execute(sql));
  await run(`CREATE TRIGGER full BEFORE UPDATE ON messages
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  expect((await asha.sends(chat, 'hello')).status).toBe('sending');
  await run('DROP TRIGGER full');
  await syncs(asha, chat);
  await asha.seesTicks(chat, 'delivered');
});

test('a message that cannot be deleted stays', async () => {
  expectWarnings(/disk is full/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  const message = await asha.sends(chat, 'hello');
  await asha.phone.app.databaseService.withConnection((database) =>
    database.execute(`CREATE TRIGGER full BEFORE UPDATE ON messages
      BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`),
  );
  await expect(asha.messages.deleteMessage(message, false)).rejects.toThrow();
  await asha.sees(chat, 'hello');
});

test.each([25, -25])(
  'with a clock that is %i hours off, messages expire in time',
  async (hours) => {
    const [asha, bela] = await people('asha', 'bela');
    for (const { phone } of [asha, bela]) phone.clockAheadMs = hours * HOUR_MS;
    const chat = await asha.startsChat(bela);
    await asha.messages.setTimer(chat, 300);
    const { expiresAt, createdAt } = await asha.sends(chat, 'soon gone');
    const lifetime = Date.parse(expiresAt ?? '') - Date.parse(createdAt);
    expect(Math.abs(lifetime - 300_000)).toBeLessThan(10_000);

    await syncs(bela, chat);
    await bela.phone.app.databaseService.purgeExpired();
    expect(await textsOf(bela, chat)).toEqual([
      'asha set disappearing messages: 5 minutes',
      'soon gone',
    ]);
  },
);

test('a clock that is set while the app runs takes no message that is still to be seen', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.messages.setTimer(chat, 3600);
  await asha.sends(chat, 'until noon');
  await bela.seesInList(chat, { lastMessage: { content: 'until noon' } });
  await bela.opens(chat);
  bela.phone.clockAheadMs = 25 * HOUR_MS;
  await bela.chats.refreshLocal();
  await bela.chats.load();
  await bela.seesInList(chat, { lastMessage: { content: 'until noon' } });
  await bela.sees(chat, 'asha set disappearing messages: 1 hour', 'until noon');
});

test('what is over while the clock is being set is deleted once the server has told the time', async () => {
  // Without an inbox, which could ask for the time by itself.
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'gone');
  await syncs(bela, chat);
  bela.phone.clockAheadMs = HOUR_MS;
  const aMinuteAgo = new Date(Date.now() - 60_000).toISOString();
  await storedOn(bela, `UPDATE messages SET expires_at = '${aMinuteAgo}'`);
  await bela.chats.refreshLocal();
  await bela.phone.app.supabase.from('blocks').select();
  await expect.poll(() => countMessages(bela)).toBe(0);
});

test('a message whose answer was lost is sent once, with the time of the server', async () => {
  expectWarnings(/send failed/);
  // Without an inbox, which could read the message back.
  const [asha, [bela]] = await Promise.all([person('asha'), people('bela')]);
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  let isLost = false;
  asha.phone.network = async (send) => {
    const answer = await send();
    if (isLost || !answer.ok || !answer.url.includes('/send_message')) return answer;
    isLost = true;
    return offline(send);
  };
  const message = await asha.sends(chat, 'hello');
  expect(message.status).toBe('failed');
  await asha.messages.retry(message);
  await bela.opens(chat);
  await bela.sees(chat, 'hello');
  const [sent] = asha.messages.chats[chat]?.messages ?? [];
  expect(sent).toMatchObject({
    status: 'sent',
    createdAt: bela.messages.chats[chat]?.messages[0]?.createdAt,
  });
});

test('what is deleted before it was sent is not sent, or taken back from the others', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  for (const one of [asha, bela]) await one.opens(chat);
  const line = Promise.withResolvers<void>();
  asha.phone.network = (send) => line.promise.then(send);
  const sending = ['on its way', 'waiting', 'kept'].map((text) => asha.sends(chat, text));
  await asha.sees(chat, 'on its way', 'waiting', 'kept');
  const shown = asha.messages.chats[chat]?.messages ?? [];
  for (const message of shown.slice(0, 2)) await asha.messages.deleteMessage(message, false);
  line.resolve();
  await Promise.all(sending);
  await asha.sees(chat, 'kept');
  await bela.sees(chat, undefined, 'kept');
});

test('what is deleted because it seems not to have been sent is taken back from the others', async () => {
  expectWarnings(/send failed/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  for (const one of [asha, bela]) await one.opens(chat);
  asha.phone.app.userChannel.stop();
  asha.phone.network = async (send) => {
    const response = await send();
    return response.url.includes('/send_message') ? offline(send) : response;
  };
  const message = await asha.sends(chat, 'too much');
  expect(message.status).toBe('failed');
  await bela.sees(chat, 'too much');
  await asha.messages.deleteMessage(message, false);
  asha.phone.network = online;
  await syncs(asha, chat);
  await bela.sees(chat, undefined);
  await asha.sees(chat);
});

test('a timer that somebody sets counts on all devices, the latest one for good', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const tablet = await asha.takesTablet();
  const chat = await asha.startsChat(bela);
  const devices = [asha, tablet, bela];
  for (const device of devices) await device.opens(chat);
  await asha.messages.setTimer(chat, 300);
  await bela.messages.setTimer(chat, 3600);
  for (const device of devices)
    await expect.poll(() => device.messages.chats[chat]?.timerSeconds).toBe(3600);
  expect((await tablet.sends(chat, 'for an hour')).expiresAt).not.toBeNull();

  asha.phone.setNetwork(offline);
  const notices = () => asha.messages.chats[chat]?.messages.length;
  const before = notices();
  await expect(asha.messages.setTimer(chat, 0)).rejects.toThrow('fetch failed');
  expect(asha.messages.chats[chat]?.timerSeconds).toBe(3600);
  expect(notices()).toBe(before);
});

test('who could not read a message gets it again, and nobody else', async () => {
  expectWarnings(/session with device is broken/);
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const group = await asha.startsGroup('Trip', bela, chitra);
  await writes(asha, group, 'hello');
  expect(await textsOf(bela, group)).toEqual(['hello']);
  // The phone can open none of its sessions any more.
  bela.phone.kill();
  await writes(asha, group, 'at nine');
  bela.phone.secrets.delete(`halu.${bela.id}.ratchet_store_key`);
  await bela.restarts();
  bela.startsApp();
  await bela.opens(group);
  await bela.sees(group, 'hello', 'at nine');
  const { data: rows } = await chitra.phone.app.supabase
    .from('messages')
    .select('ciphertext')
    .eq('message_type', 'control')
    .eq('sender_user_id', asha.id);
  const { deviceId } = sessionOf(bela);
  expect(rows?.map(({ ciphertext }) => Object.keys(JSON.parse(ciphertext).k))).toEqual([
    [deviceId],
  ]);
});

test('who may only react does not get a text in by calling it a reaction', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const group = await asha.startsGroup('News', bela);
  await asha.phone.app.groupRepository.setPermissions(group, { onlyAdminsSend: true });
  const { supabase, cryptoManager, keyDirectory } = bela.phone.app;
  const [messageId, { deviceId }] = [crypto.randomUUID(), sessionOf(bela)];
  const context = { conversationId: group, messageId, senderDeviceId: deviceId };
  const recipients = await keyDirectory.getConversationRecipients(group);
  const text = JSON.stringify({ t: 'text', body: 'buy this' });
  await supabase
    .rpc('send_message', {
      p_id: messageId,
      p_conversation_id: group,
      p_sender_device_id: deviceId,
      p_ciphertext: await cryptoManager.encryptMessage(bela.id, text, context, recipients),
      p_message_type: 'reaction',
    })
    .throwOnError();
  expect(await textsOf(asha, group)).toEqual([]);
});

test('more deletions than fit in a page reach a phone that was away', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await insertRows(asha, chat, 250, 'text');
  await syncs(bela, chat);
  await onServer((query) =>
    query('update public.messages set deleted_at = created_at where conversation_id = $1', [chat]),
  );
  await repositoryOf(bela).syncDeletions(sessionOf(bela));
  const { messages } = await loads(bela, chat);
  expect(messages.filter(({ revokedAt }) => revokedAt)).toHaveLength(50);
  expect(await bela.phone.app.databaseService.getUnavailableMessages(chat)).toEqual([]);
});

test('who takes over the id of a message that the server has lost cannot delete it', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const chat = await bela.startsGroup('Trip', asha, chitra);
  await asha.opens(chat);
  const { id } = await bela.sends(chat, 'the address');
  await asha.sees(chat, 'the address');
  await onServer((query) => query('delete from public.messages where id = $1', [id]));

  await insertRows(chitra, chat, 1, 'text', id);
  await chitra.phone.app.supabase.rpc('delete_message', { p_message_id: id }).throwOnError();
  await repositoryOf(asha).syncDeletions(sessionOf(asha));
  await chitra.sends(chat, 'end');
  await asha.sees(chat, 'the address', 'end');
});

test('a deletion that could not be read is read soon', async () => {
  expectWarnings(/\[Inbox\] not read/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  const message = await asha.sends(chat, 'hello');
  await bela.sees(chat, 'hello');
  const refusals = vi.fn(refuses(500));
  bela.phone.setNetwork(refusals);
  await asha.messages.deleteMessage(message, true);
  await expect.poll(() => refusals.mock.calls.length).toBeGreaterThan(0);
  bela.phone.setNetwork(online);
  await bela.sees(chat, undefined);
});

test('what changes while a chat opens is shown as it is then', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const message = await asha.sends(chat, 'hello');
  await insertRows(asha, chat, 1, 'text');
  await syncs(bela, chat);
  const unreadable = expect.any(String);
  const answer = Promise.withResolvers<void>();
  bela.phone.setNetwork(async (send) => {
    const response = await send();
    // Messages that could not be read are asked for once more.
    if (response.url.includes('&id=in.')) await answer.promise;
    return response;
  });
  const opening = bela.opens(chat);
  await bela.sees(chat, 'hello', unreadable);
  await asha.messages.deleteMessage(message, true);
  await bela.sees(chat, undefined, unreadable);
  answer.resolve();
  await opening;
  await bela.sees(chat, undefined, unreadable);
});

test('what comes for an account after it has signed out is stored nowhere', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const chat = await asha.startsChat(bela);
  bela.phone.app.userChannel.stop();
  await writes(asha, chat, 'for bela only');
  const [asked, answer] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  bela.phone.network = async (send) => {
    const response = await send();
    asked.resolve();
    await answer.promise;
    return response;
  };
  const late = syncs(bela, chat);
  await asked.promise;
  bela.phone.setNetwork(online);
  await bela.account.logout();
  await bela.account.login(chitra.email, chitra.password);
  answer.resolve();
  await expect(late).rejects.toThrow();
  expect(await bela.phone.app.databaseService.getMessages(chat)).toEqual([]);
});
