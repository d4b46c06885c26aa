/*
 * Tests sending, loading and deleting of messages between simulated devices with a real local
 * database and a shared test backend. Trouble is created from outside: an app is killed after a
 * number of steps, a network function loses, holds or repeats answers, SQL triggers play a full
 * disk, and the device clock is moved. Afterwards the tests check that each message is there once,
 * with the right status, on both sides. Many hold a request with a promise, act in the meantime,
 * and then let it go, so the order of those steps matters.
 */
import type { Row } from '@schema';
import { expect, test, vi } from 'vitest';
import { countMessages, storedOn } from '../../test/history';
import { holdsAnswers, offline, online, refuses } from '../../test/network';
import { type Person, people, person } from '../../test/person';
import { onServer } from '../../test/sharedDatabase';
import { allowWarnings, expectWarnings } from '../../test/warnings';

const HOUR_MS = 3_600_000;
/**
 * Loading a page takes a map of names. These tests don't look at sender names, so it stays empty.
 */
const NO_NAMES = new Map<string, string>();

const repositoryOf = ({ phone }: Person) => phone.app.messageRepository;
const sessionOf = ({ phone }: Person) => phone.app.requireSession();
const syncs = (person: Person, chat: string) =>
  repositoryOf(person).syncLatest(sessionOf(person), [chat]);
const loads = (person: Person, chat: string, before?: string) =>
  repositoryOf(person).loadPage(sessionOf(person), chat, NO_NAMES, before);
/**
 * Goes through the loading of a page, which also gets messages from the server that are not stored
 * yet. The test with the full disk depends on that.
 */
const textsOf = async (person: Person, chat: string) =>
  (await loads(person, chat)).messages.map(({ content }) => content);

async function writes(person: Person, chat: string, ...texts: string[]) {
  // Demands the status "sent", so that a failed send shows up here and not as a missing message
  // later.
  for (const text of texts) expect((await person.sends(chat, text)).status).toBe('sent');
}

/** Sends messages that no device can decrypt. */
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
  // With a given id every round would reuse it, so callers that pass one ask for a single row.
  for (let n = 0; n < count; n++)
    await phone.app.supabase
      .rpc('send_message', { ...row, p_id: messageId ?? crypto.randomUUID() })
      .throwOnError();
}

test('a phone whose app is killed at any step of loading new messages has each one exactly once', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const texts: string[] = [];
  // Each round kills the app 13 steps later than the one before. The loop ends with the first
  // round in which the sync finishes before its step is reached.
  for (let step = 0, died = true; died; step += 13) {
    // The app must not run while the messages are written, otherwise it could load them before the
    // sync that is to be interrupted.
    bela.phone.kill();
    texts.push(`one ${step}`, `two ${step}`);
    await writes(asha, chat, ...texts.slice(-2));
    await bela.restarts();
    died = await bela.phone.diesAt(step, () => syncs(bela, chat));
  }
  await bela.restarts();
  // Compares at most the last 50 texts, since the rounds can add more than one page shows. A lost
  // or doubled text would shift the others and fail the comparison.
  expect((await textsOf(bela, chat)).slice(-50)).toEqual(texts.slice(-50));
});

test('a message that was being sent when the app was killed is sent exactly once after the restart', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  for (let step = 1, died = true; died; step += 2) {
    died = await asha.phone.diesAt(step, () => asha.sends(chat, `after ${step}`));
    await asha.restarts();
    asha.startsApp();
    await asha.opens(chat);
    // If the app died before the message was stored, the last message is one from an earlier
    // round, or there is none. So bela is compared with what the phone kept, not with what was
    // typed.
    const [last] = asha.messages.chats[chat]?.messages.slice(-1) ?? [];
    if (last) await bela.seesInList(chat, { lastMessage: { content: last.content } });
  }
  const texts = asha.messages.chats[chat]?.messages.map(({ content }) => content) ?? [];
  // Guards against a run in which the app died too early each time, which would leave little to
  // compare.
  expect(texts.length).toBeGreaterThan(5);
  await bela.sees(chat, ...texts);
});

test('after a restart, old messages that were being sent are marked as failed, unless the server has them', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await Promise.all([asha.opens(chat), bela.opens(chat)]);
  const line = holdsAnswers(/send_message/);
  // The server gets "arrived", but the phone does not see the answer, and "waiting" stays behind
  // it. Failing the requests for new messages keeps the phone from learning in another way that
  // the first one has arrived.
  asha.phone.setNetwork(async (send) => {
    const answer = await line.network(send);
    return answer.url.includes('/get_new_messages') ? offline(send) : answer;
  });
  for (const text of ['arrived', 'waiting']) void asha.sends(chat, text);
  await bela.sees(chat, 'arrived');
  await asha.sees(chat, 'arrived', 'waiting');
  // Makes both messages old without changing their order: row 1 gets a time ending in .001Z, row 2
  // one ending in .002Z.
  await asha.phone.app.databaseService.withConnection((database) =>
    database.execute("UPDATE messages SET created_at = '2026-01-01T08:00:00.00' || rowid || 'Z'"),
  );
  // Messages that the running app is still sending are not marked as failed.
  await asha.opens(chat);
  await asha.seesTicks(chat, 'sending', 'sending');

  asha.phone.kill();
  asha.phone.setNetwork(online);
  await asha.restarts();
  asha.startsApp();
  await asha.opens(chat);
  // Sorted, because the sent message moves below the failed one when the chat is loaded after that.
  const statuses = () =>
    asha.messages.chats[chat]?.messages
      .map(({ content, status }) => `${content}: ${status}`)
      .sort();
  // The server has the first message, so it counts as sent. The second never left the phone, and
  // is too old to be sent without asking.
  await expect.poll(statuses).toEqual(['arrived: sent', 'waiting: failed']);
});

test('sending that is cut off because the person leaves the app resumes when they return', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  for (const one of [asha, bela]) await one.opens(chat);
  expectWarnings(/send failed/);
  asha.phone.setInForeground(false);
  asha.phone.setNetwork(offline);
  // In the background a cut connection leaves the message as "sending". In the foreground, as
  // other tests here show, it becomes "failed".
  expect((await asha.sends(chat, 'hello')).status).toBe('sending');
  // The network has to be back first, because returning to the app is what starts the sending
  // again.
  asha.phone.setNetwork(online);
  asha.phone.setInForeground(true);
  await bela.sees(chat, 'hello');
});

test('a reaction to a message that is being sent is sent after it, and may arrive twice', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const [chat, other] = [await asha.startsChat(bela), await asha.startsGroup('Trip', bela)];
  for (const one of [asha, bela]) await one.opens(chat);
  const line = Promise.withResolvers<void>();
  let requests = 0;
  // Holds back the very first request and lets later ones pass, so the reaction below is made
  // while its message is still on the way.
  asha.phone.setNetwork((send) => (requests++ === 0 ? line.promise.then(send) : send()));
  const sending = asha.sends(chat, 'hello');
  await asha.sees(chat, 'hello');
  const [message] = asha.messages.chats[chat]?.messages ?? [];
  if (!message) throw new Error('not shown');
  const reacting = asha.messages.react(message, '👍');
  // Is sent while the first chat is still waiting, so a stuck message must not hold up other
  // chats.
  await asha.sends(other, 'meanwhile');
  // From here on each request is made twice, and the second answer counts. The server gets the
  // reaction two times, but bela must see it once.
  asha.phone.setNetwork((send) => send().then(send));
  line.resolve();
  await Promise.all([sending, reacting]);
  await expect
    .poll(() => bela.messages.chats[chat]?.messages)
    .toMatchObject([{ content: 'hello', reactions: [{ userId: asha.id, emoji: '👍' }] }]);
});

test('loading older messages continues past a page of reactions, up to the first message', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await writes(asha, chat, 'hello', 'you');
  // These rows are newer than both texts and don't show as messages of their own. Loading that
  // stopped after a page without visible messages would return nothing.
  await insertRows(asha, chat, 55, 'reaction');
  // The tablet cannot decrypt messages from before it was linked, but shows that there were some.
  const { messages, hasMore } = await loads(await bela.takesTablet(), chat);
  expect(messages.map(({ messageType }) => messageType)).toEqual(['unavailable', 'unavailable']);
  expect(hasMore).toBe(false);
});

test('a message that cannot be stored is not confirmed as delivered, and is loaded again later', async () => {
  allowWarnings(/disk is full/); // A realtime event may load it before the sync.
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  const { databaseService } = bela.phone.app;
  const run = (sql: string) => databaseService.withConnection((database) => database.execute(sql));
  // Makes each insert of a message fail with the text of a full disk, while reading still works.
  await run(`CREATE TRIGGER full BEFORE INSERT ON messages
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  await writes(asha, chat, 'hello');
  await expect(syncs(bela, chat)).rejects.toThrow('full');
  // If bela's phone had confirmed the message without storing it, this would be "delivered", and
  // the message would be lost for her.
  await asha.seesTicks(chat, 'sent');
  await run('DROP TRIGGER full');
  expect(await textsOf(bela, chat)).toEqual(['hello']);
  await asha.seesTicks(chat, 'delivered');
});

test('a message that does not fit on a full device is not sent', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  const { databaseService } = asha.phone.app;
  const run = (sql: string) => databaseService.withConnection((database) => database.execute(sql));
  await run(`CREATE TRIGGER full BEFORE INSERT ON messages
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  // The message is stored before it is sent, so the failed insert stops it. Below, bela sees just
  // the second text.
  await expect(asha.sends(chat, 'hello')).rejects.toThrow('full');
  await run('DROP TRIGGER full');
  await asha.sends(chat, 'hello again');
  await bela.sees(chat, 'hello again');
});

test('if the device gets full during sending, the message is shown as being sent, and later as delivered', async () => {
  expectWarnings(/send failed.*full/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  asha.phone.app.userChannel.stop();
  const { databaseService } = asha.phone.app;
  const run = (sql: string) => databaseService.withConnection((database) => database.execute(sql));
  // Blocks updates but not inserts: the message is stored and reaches the server, and then its new
  // status cannot be saved.
  await run(`CREATE TRIGGER full BEFORE UPDATE ON messages
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  expect((await asha.sends(chat, 'hello')).status).toBe('sending');
  await run('DROP TRIGGER full');
  // The sync finds the message on the server and corrects the status that could not be saved
  // before.
  await syncs(asha, chat);
  await asha.seesTicks(chat, 'delivered');
});

test('a message that could not be deleted stays in the chat', async () => {
  expectWarnings(/disk is full/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  const message = await asha.sends(chat, 'hello');
  // Deleting a message changes its row, so a trigger on updates is enough to make it fail.
  await asha.phone.app.databaseService.withConnection((database) =>
    database.execute(`CREATE TRIGGER full BEFORE UPDATE ON messages
      BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`),
  );
  await expect(asha.messages.deleteMessage(message, false)).rejects.toThrow();
  await asha.sees(chat, 'hello');
});

test.each([25, -25])(
  'messages expire on time even if the device clock is %i hours off',
  async (hours) => {
    const [asha, bela] = await people('asha', 'bela');
    for (const { phone } of [asha, bela]) phone.clockAheadMs = hours * HOUR_MS;
    const chat = await asha.startsChat(bela);
    await asha.messages.setTimer(chat, 300);
    const { expiresAt, createdAt } = await asha.sends(chat, 'soon gone');
    // Both times must come from the same clock. If just one came from the device, the lifetime
    // would be off by 25 hours, or 90,000 seconds, far beyond the 10 seconds allowed.
    const lifetime = Date.parse(expiresAt ?? '') - Date.parse(createdAt);
    expect(Math.abs(lifetime - 300_000)).toBeLessThan(10_000);

    await syncs(bela, chat);
    // With a clock 25 hours ahead, a purge by device time would remove the message, which has five
    // minutes to live.
    await bela.phone.app.databaseService.purgeExpired();
    expect(await textsOf(bela, chat)).toEqual([
      'asha set disappearing messages to 5 minutes',
      'soon gone',
    ]);
  },
);

test('changing the device clock while the app runs removes no message before its time', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.messages.setTimer(chat, 3600);
  await asha.sends(chat, 'until noon');
  await bela.seesInList(chat, { lastMessage: { content: 'until noon' } });
  await bela.opens(chat);
  // Jumps far beyond the timer of one hour. The list and the open chat must still show the
  // message.
  bela.phone.clockAheadMs = 25 * HOUR_MS;
  await bela.chats.refreshLocal();
  await bela.chats.load();
  await bela.seesInList(chat, { lastMessage: { content: 'until noon' } });
  await bela.sees(chat, 'asha set disappearing messages to 1 hour', 'until noon');
});

test('after a change of the device clock, expired messages are deleted with the next response of the server', async () => {
  // Without an inbox, which would contact the server by itself.
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'gone');
  await syncs(bela, chat);
  bela.phone.clockAheadMs = HOUR_MS;
  // Expired by the real time. The moved clock of the phone is no proof of that, so it waits for
  // the server.
  const aMinuteAgo = new Date(Date.now() - 60_000).toISOString();
  await storedOn(bela, `UPDATE messages SET expires_at = '${aMinuteAgo}'`);
  await bela.chats.refreshLocal();
  // The table does not matter: any answer of the server tells the phone the time, and the purge
  // follows.
  await bela.phone.app.supabase.from('blocks').select();
  await expect.poll(() => countMessages(bela)).toBe(0);
});

test('a message whose response was lost is sent once despite the retry, and gets the time of the server', async () => {
  expectWarnings(/send failed/);
  // Without an inbox, which could load the sent message from the server.
  const [asha, [bela]] = await Promise.all([person('asha'), people('bela')]);
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  let isLost = false;
  asha.phone.network = async (send) => {
    const answer = await send();
    // Loses just the first successful answer to a sent message. The retry then gets through, with
    // the server already having the message.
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
  // The time that bela sees comes from the server, so equal times show that the retry replaced the
  // one from asha's phone.
  expect(sent).toMatchObject({
    status: 'sent',
    createdAt: bela.messages.chats[chat]?.messages[0]?.createdAt,
  });
});

test('a message deleted before it was sent is not sent, or is deleted for everyone if it already was', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  for (const one of [asha, bela]) await one.opens(chat);
  const line = Promise.withResolvers<void>();
  // Holds all requests, so the first message is already being sent and the other two wait behind
  // it when the deletions happen.
  asha.phone.network = (send) => line.promise.then(send);
  const sending = ['on its way', 'waiting', 'kept'].map((text) => asha.sends(chat, text));
  await asha.sees(chat, 'on its way', 'waiting', 'kept');
  const shown = asha.messages.chats[chat]?.messages ?? [];
  for (const message of shown.slice(0, 2)) await asha.messages.deleteMessage(message, false);
  line.resolve();
  await Promise.all(sending);
  await asha.sees(chat, 'kept');
  // The undefined entry is the notice of the first message, which had to be deleted on the server.
  // The second leaves no trace, because it was not sent.
  await bela.sees(chat, undefined, 'kept');
});

test('deleting a message that only seemed to have failed deletes it for the others, too', async () => {
  expectWarnings(/send failed/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  for (const one of [asha, bela]) await one.opens(chat);
  // Without the channel, the phone cannot learn early that the server has the message, and the
  // status stays "failed".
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
  // This sync shows the phone that the message it deleted did arrive, and the deletion then
  // reaches bela.
  await syncs(asha, chat);
  await bela.sees(chat, undefined);
  await asha.sees(chat);
});

test('the latest timer applies to all devices, and one that could not be sent changes nothing', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const tablet = await asha.takesTablet();
  const chat = await asha.startsChat(bela);
  const devices = [asha, tablet, bela];
  for (const device of devices) await device.opens(chat);
  await asha.messages.setTimer(chat, 300);
  await bela.messages.setTimer(chat, 3600);
  for (const device of devices)
    await expect.poll(() => device.messages.chats[chat]?.timerSeconds).toBe(3600);
  // The tablet did not set the timer itself, so an expiry time proves that it uses the one from
  // bela.
  expect((await tablet.sends(chat, 'for an hour')).expiresAt).not.toBeNull();

  asha.phone.setNetwork(offline);
  const notices = () => asha.messages.chats[chat]?.messages.length;
  const before = notices();
  await expect(asha.messages.setTimer(chat, 0)).rejects.toThrow('fetch failed');
  expect(asha.messages.chats[chat]?.timerSeconds).toBe(3600);
  // The notice about the new timer must not remain in the chat when the change could not be sent.
  expect(notices()).toBe(before);
});

test('only the device that could not decrypt a message gets it again', async () => {
  expectWarnings(/session with device is broken/);
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const group = await asha.startsGroup('Trip', bela, chitra);
  await writes(asha, group, 'hello');
  expect(await textsOf(bela, group)).toEqual(['hello']);
  // Without its store key, the phone can no longer open any of its sessions.
  bela.phone.kill();
  await writes(asha, group, 'at nine');
  bela.phone.secrets.delete(`halu.${bela.id}.ratchet_store_key`);
  await bela.restarts();
  bela.startsApp();
  await bela.opens(group);
  await bela.sees(group, 'hello', 'at nine');
  // Reads through chitra's account, as a member who can see the group's rows but did not need the
  // message again.
  const { data: rows } = await chitra.phone.app.supabase
    .from('messages')
    .select('ciphertext')
    .eq('message_type', 'control')
    .eq('sender_user_id', asha.id);
  const { deviceId } = sessionOf(bela);
  // Expects one control message whose keys name a single device. A resend to the whole group would
  // list chitra's device as well.
  expect(rows?.map(({ ciphertext }) => Object.keys(JSON.parse(ciphertext).k))).toEqual([
    [deviceId],
  ]);
});

test('a member who may only react cannot send a text that is labelled as a reaction', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const group = await asha.startsGroup('News', bela);
  await asha.phone.app.groupRepository.setPermissions(group, { onlyAdminsSend: true });
  const { supabase, cryptoManager, keyDirectory } = bela.phone.app;
  // Builds the message by hand, because the label and the encrypted content have to disagree. The
  // server sees just the label and accepts it, so the receiving phone has to notice.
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

test('a phone that was offline gets all deletions, even if they need several requests', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  // More rows than one request returns, as the test's name says, so a sync that stopped after its
  // first answer would miss some.
  await insertRows(asha, chat, 250, 'text');
  await syncs(bela, chat);
  await onServer((query) =>
    query('update public.messages set deleted_at = created_at where conversation_id = $1', [chat]),
  );
  await repositoryOf(bela).syncDeletions(sessionOf(bela));
  const { messages } = await loads(bela, chat);
  expect(messages.filter(({ revokedAt }) => revokedAt)).toHaveLength(50);
  // The page above shows 50 messages. This also covers the other 200, because none of the
  // undecryptable ones may be left waiting.
  expect(await bela.phone.app.databaseService.getUnavailableMessages(chat)).toEqual([]);
});

test('a member who reuses the id of a message that the server has lost cannot delete that message', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const chat = await bela.startsGroup('Trip', asha, chitra);
  await asha.opens(chat);
  const { id } = await bela.sends(chat, 'the address');
  await asha.sees(chat, 'the address');
  await onServer((query) => query('delete from public.messages where id = $1', [id]));

  // With the old row gone, the server takes the id again, now with chitra as sender, and so lets
  // her delete it. The phone still has bela's message under that id and must not apply the
  // deletion to it.
  await insertRows(chitra, chat, 1, 'text', id);
  await chitra.phone.app.supabase.rpc('delete_message', { p_message_id: id }).throwOnError();
  await repositoryOf(asha).syncDeletions(sessionOf(asha));
  // Once "end" is shown, asha's phone has processed what came before it, so the address was really
  // kept.
  await chitra.sends(chat, 'end');
  await asha.sees(chat, 'the address', 'end');
});

test('a deletion that could not be loaded is loaded again soon', async () => {
  expectWarnings(/\[Inbox\] could not load changes/);
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  const message = await asha.sends(chat, 'hello');
  await bela.sees(chat, 'hello');
  const refusals = vi.fn(refuses(500));
  bela.phone.setNetwork(refusals);
  await asha.messages.deleteMessage(message, true);
  // The network may return only after one attempt has failed, otherwise nothing would have to be
  // loaded again.
  await expect.poll(() => refusals.mock.calls.length).toBeGreaterThan(0);
  bela.phone.setNetwork(online);
  await bela.sees(chat, undefined);
});

test('a message that is deleted while its chat is loading stays deleted on the screen', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const message = await asha.sends(chat, 'hello');
  // A message that cannot be decrypted makes the opening of the chat ask the server once more,
  // which gives the test a request to hold.
  await insertRows(asha, chat, 1, 'text');
  await syncs(bela, chat);
  // Accepts any text, because the words shown for an unreadable message don't matter here.
  const unreadable = expect.any(String);
  const answer = Promise.withResolvers<void>();
  bela.phone.setNetwork(async (send) => {
    const response = await send();
    // Messages that could not be decrypted are requested once more.
    if (response.url.includes('&id=in.')) await answer.promise;
    return response;
  });
  const opening = bela.opens(chat);
  await bela.sees(chat, 'hello', unreadable);
  await asha.messages.deleteMessage(message, true);
  await bela.sees(chat, undefined, unreadable);
  answer.resolve();
  await opening;
  // The opening began before the deletion and ends after it. Its older copy of "hello" must not
  // replace the notice.
  await bela.sees(chat, undefined, unreadable);
});

test('messages that arrive for an account after it has signed out are not stored', async () => {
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
  // The answer for bela has arrived but is not handed over yet, so the account changes in the
  // middle of the sync.
  await asked.promise;
  // Lets the logout and the login pass. The held request keeps waiting in the earlier network
  // function.
  bela.phone.setNetwork(online);
  await bela.account.logout();
  await bela.account.login(chitra.email, chitra.password);
  answer.resolve();
  await expect(late).rejects.toThrow();
  // The database now belongs to chitra, so a message for bela found here would have crossed
  // accounts.
  expect(await bela.phone.app.databaseService.getMessages(chat)).toEqual([]);
});
