/*
 * Checks on devices of test people, connected to one server, that a deleted or expired message
 * leaves neither text nor files behind. Most tests send a recognizable word, make the message go
 * away and then search the device with `placesOf`. Others hold back a network answer, so that a
 * deletion arrives in the middle of an upload, a download or a pending edit. The last ones cover
 * what has to stay: messages for other members, realtime events without content, and updates that
 * wait for their message.
 */
import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { flood } from '../../test/flood';
import { holdsAnswers } from '../../test/network';
import { type Person, people } from '../../test/person';
import { onServer } from '../../test/sharedDatabase';
import type { MessagePayload } from './format/payload';

const ask = ({ phone }: Person, sql: string) =>
  phone.app.databaseService.withConnection((database) => database.all<Record<string, string>>(sql));

/** The places on the device and its screens where the word can still be read. */
async function placesOf(word: string, person: Person): Promise<string[]> {
  // Decrypted texts are cached under keys of three ids joined by "|". The table yields just the
  // keys, so each text is read through the sessions, as the app would do it.
  const { cryptoManager } = person.phone.app;
  const sessions = await cryptoManager.sessionsFor(person.id);
  const cached = [];
  for (const { k = '' } of await ask(person, "SELECT k FROM halu_ratchet_kv WHERE ns = 'pt'")) {
    const [conversationId = '', messageId = '', senderDeviceId = ''] = k.split('|');
    cached.push(await sessions?.cachedPlaintext({ conversationId, messageId, senderDeviceId }));
  }
  // The order of these names matters, because the tests compare the result with an ordered list.
  const places = {
    cached,
    messages: await ask(person, 'SELECT * FROM messages'),
    edits: await ask(person, 'SELECT * FROM message_edits'),
    newerEdits: await ask(person, 'SELECT * FROM newer_payloads'),
    chat: person.messages.chats,
    list: person.chats.conversations,
    // The raw files, which include SQLite's journals and pages that it has freed.
    files: globSync(`${person.phone.folder}/halu_*`).map((file) => readFileSync(file, 'latin1')),
  };
  // Turning each place into JSON lets one search cover rows, store state and raw files alike. The
  // word must not contain characters that JSON escapes, such as quotes.
  return Object.entries(places).flatMap(([name, content]) =>
    JSON.stringify(content).includes(word) ? name : [],
  );
}

/**
 * Puts a file where picked photos are cached, so that a test can check later whether this copy is
 * gone too. `size` is the length of the text "a photo", 7 bytes.
 */
async function picksPhoto({ phone }: Person) {
  const file = phone.app.cacheFolder.folder('ImagePicker').file('photo.jpg');
  await file.write('a photo');
  return {
    uri: file.uri,
    kind: 'image',
    mimeType: 'image/jpeg',
    size: 7,
    thumb: 'AAAA',
  } as const;
}

/**
 * The sender must come first in `everybody`, and each person must have the chat open, because the
 * expiry looks up the open chat.
 */
const WAYS: Record<string, (message: MessageRecord, everybody: Person[]) => Promise<unknown>> = {
  'deleted for everyone': async (message, [sender]) =>
    sender?.messages.deleteMessage(message, true),
  'deleted by each': async (message, everybody) => {
    // Without the `true`, a deletion affects just the person's own messages, so everybody has to
    // do it.
    for (const one of everybody) await one.messages.deleteMessage(message, false);
  },
  // Moves the expiry into the past instead of waiting for it. Both the shown message and the
  // stored row are changed, and `refreshLocal` then purges what has expired.
  expired: async ({ id }, everybody) => {
    for (const one of everybody) {
      one.phone.app.useMessagesStore.getState().upsert(one.chats.openConversationId ?? '', {
        ...Object(await one.phone.app.databaseService.getMessage(id)),
        expiresAt: '2020-01-01T00:00:00Z',
      });
      await ask(one, `UPDATE messages SET expires_at = '2020-01-01T00:00:00Z' WHERE id = '${id}'`);
      await one.chats.refreshLocal();
    }
  },
};

test.each(Object.entries(WAYS))(
  'a photo that is %s leaves no text and no file on any device',
  async (_, goes) => {
    const everybody = await people('asha', 'bela');
    const [asha, bela] = everybody;
    const chat = await asha.startsChat(bela);
    for (const one of everybody) await one.opens(chat);
    const photo = await picksPhoto(asha);
    const message = await asha.phone.app.sendMediaMessage(chat, photo, { caption: 'secret one' });
    await asha.messages.edit(message, 'secret two');
    // Fills one more place to clean up: the rows of `newer_payloads`, which the expectation below
    // lists as 'newerEdits'.
    const ofNewerKind = { t: 'edit', targetId: message.id, newText: 'secret three', editedAt: '' };
    await flood(asha.phone.app, [{ chat, payload: ofNewerKind as MessagePayload }]);
    // A reply quotes its message, so the text now also exists outside the photo's own row.
    await asha.messages.send(chat, { t: 'text', body: 'see?' }, { replyTo: message });
    await bela.sees(chat, 'secret two', 'see?');
    // Read before the message goes, because the chat no longer offers its media afterwards.
    const { media } = Object(bela.messages.chats[chat]?.messages[0]);
    await bela.phone.app.mediaRepository.openDocument(media);
    const { uri } = JSON.parse(bela.phone.values.get('shared file') ?? '');
    // Proves that the search finds the word at all; otherwise the empty results below would mean
    // nothing. 'list' is absent because the chat's last message is "see?" by now.
    expect(await placesOf('secret', bela)).toEqual([
      'cached',
      'messages',
      'edits',
      'newerEdits',
      'chat',
      'files',
    ]);

    await goes(message, everybody);
    // Polls, because the other device learns of a deletion later and cleans up in the background.
    for (const one of everybody) {
      await expect.poll(() => placesOf('secret', one)).toEqual([]);
      await expect.poll(() => one.phone.app.mediaRepository.findCached(media)).toBeNull();
    }
    expect([asha.phone.app.fileAt(photo.uri).exists, bela.phone.app.fileAt(uri).exists]).toEqual([
      false,
      false,
    ]);
  },
);

test.each(['deleted for everyone', 'expired'])(
  'a pending edit is not sent if its message is %s first',
  async (way) => {
    const everybody = await people('asha', 'bela');
    const [asha, bela] = everybody;
    const chat = await asha.startsChat(bela);
    for (const one of everybody) await one.opens(chat);
    const message = await asha.sends(chat, 'hello');
    await bela.sees(chat, 'hello');
    const line = holdsAnswers(/send_message/, 1);
    asha.phone.setNetwork(line.network);
    // Not awaited, since its answer is held until `release`. The edit below has to wait meanwhile,
    // which gives the message time to disappear.
    const sending = asha.sends(chat, 'over a slow line');
    await expect.poll(line.held).toBe(1);
    // The edit may be refused once its message is gone. Catching that here keeps `Promise.all`
    // from failing.
    const editing = asha.messages.edit(message, 'a secret').catch(() => 'refused');
    await WAYS[way]?.(message, everybody);
    line.release();
    await Promise.all([sending, editing]);
    // The server sees edits as 'control', the type that `serverTypeFor` gives them, so no such row
    // means that the edit was never sent.
    const changes = `select id from public.messages
      where conversation_id = $1 and message_type = 'control'`;
    expect(await onServer((query) => query(changes, [chat]))).toEqual([]);
    expect(await placesOf('secret', asha)).toEqual([]);
  },
);

test('a photo sent as a reply does not quote a message that was deleted during the upload', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  for (const one of [asha, bela]) await one.opens(chat);
  const message = await asha.sends(chat, 'a secret');
  await bela.sees(chat, 'a secret');
  // Taken before the deletion, so this record still carries the secret text when it is passed as
  // `replyTo`.
  const [replyTo] = bela.messages.chats[chat]?.messages ?? [];
  const photo = await picksPhoto(bela);
  const hasUploaded = Promise.withResolvers<void>();
  // The upload itself goes through; just its answer is delayed until the deletion has arrived.
  bela.phone.network = async (send) => {
    const response = await send();
    if (response.url.includes('media-upload')) await hasUploaded.promise;
    return response;
  };
  const answer = bela.phone.app.sendMediaMessage(chat, photo, { replyTo });
  await asha.messages.deleteMessage(message, true);
  // A deleted message has no text, hence `undefined`. Waiting for it ensures that the deletion is
  // known before the upload ends.
  await bela.sees(chat, undefined);
  hasUploaded.resolve();
  expect((await answer).status).toBe('sent');
  expect(await placesOf('secret', bela)).toEqual([]);
});

test('a photo that is deleted while it is downloaded leaves no file', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  for (const one of [asha, bela]) await one.opens(chat);
  const photo = await picksPhoto(asha);
  const message = await asha.phone.app.sendMediaMessage(chat, photo, { caption: 'the sea' });
  await bela.sees(chat, 'the sea');
  const { media } = Object(bela.messages.chats[chat]?.messages[0]);
  // The first promise reports that the download has begun, the second lets it continue. Deleting
  // before the first one resolves would not test a running download.
  const [isComing, hasGone] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  bela.phone.network = async (send) => {
    const response = await send();
    if (response.url.includes('/object/sign/')) {
      isComing.resolve();
      await hasGone.promise;
    }
    return response;
  };
  const download = bela.phone.app.mediaRepository.downloadDecrypted(media);
  await isComing.promise;
  await asha.messages.deleteMessage(message, true);
  await bela.sees(chat, undefined);
  hasGone.resolve();
  // The download has to fail instead of storing a file that nothing would remove later.
  await expect(download).rejects.toThrow('no longer available');
  expect(bela.phone.app.mediaRepository.findCached(media)).toBeNull();
});

test('messages deleted while somebody was out of a group are removed from their device when they return', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const [direct, group] = [await asha.startsChat(bela), await asha.startsGroup('Trip', bela)];
  const [secret, other] = [await asha.sends(group, 'a secret'), await asha.sends(direct, 'other')];
  await bela.opens(group);
  await bela.sees(group, 'a secret');
  bela.closes(group);
  const { groupRepository } = asha.phone.app;
  // From here on, Bela isn't told about the deletion in the group.
  await groupRepository.removeMember(group, bela.id);
  await asha.messages.deleteMessage(secret, true);
  // Bela reads this later deletion, so the next normal sync would skip the one in the group.
  await asha.messages.deleteMessage(other, true);
  // Waits until Bela has read the later deletion; being added back sooner would not test the
  // skipped one.
  await bela.seesInList(direct, { lastMessage: { content: expect.stringContaining('deleted') } });
  await groupRepository.addMembers(group, [bela.id]);
  await expect.poll(() => placesOf('secret', bela)).toEqual([]);
});

test('"Delete for me" keeps the message for the other members', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  for (const one of [asha, bela]) await one.opens(chat);
  await asha.messages.deleteMessage(await asha.sends(chat, 'one'), false);
  await asha.sends(chat, 'two');
  await asha.sees(chat, 'two');
  // Syncs once more, so that a deletion which had wrongly reached the server would show up here.
  await bela.chats.load();
  await bela.sees(chat, 'one', 'two');
});

test('realtime events contain the message id, but no encrypted content', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const { id } = await asha.sends(chat, 'hello');
  const announced = await onServer((query) =>
    query(`select payload from realtime.messages where strpos(payload::text, $1) > 0`, [id]),
  );
  // Also guards the next check, which would pass for an empty list.
  expect(announced).toHaveLength(3);
  expect(JSON.stringify(announced)).not.toContain('ciphertext');
});

test('up to 100 reactions and 100 edits per sender wait for their messages, until the whole chat is loaded', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  // Random ids match no message, so these 300 updates have nothing to apply to: 150 reactions and
  // 150 edits.
  const updates = Array.from({ length: 150 }, () => crypto.randomUUID()).flatMap((id) => [
    { chat, payload: { t: 'reaction', target: id, emoji: '👍' } as const },
    {
      chat,
      payload: {
        t: 'edit',
        targetId: id,
        newText: 'x',
        editedAt: new Date().toISOString(),
      } as const,
    },
  ]);
  await flood(asha.phone.app, updates);
  await asha.sends(chat, 'end');
  // "end" was sent last, so its arrival shows that the updates before it were received. They don't
  // count as unread.
  await bela.seesInList(chat, { unreadCount: 1 });
  const waiting = () =>
    ask(bela, 'SELECT id FROM message_updates UNION SELECT id FROM message_edits');
  // 100 reactions and 100 edits are kept, and 50 of each are dropped.
  expect(await waiting()).toHaveLength(200);
  // Opening the chat loads all messages back to its beginning.
  await bela.opens(chat);
  // With the whole chat loaded, it is certain that the messages don't exist, so waiting longer is
  // pointless.
  expect(await waiting()).toEqual([]);
});
