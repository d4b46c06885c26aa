/*
 * Tests what a snapshot of an account contains and what importing it does to another device. Most
 * tests build one on a device with some history, decode it and import it on a new phone of the
 * same person. They then compare the shown chats, the stored rows or the requests that were sent.
 * A decoded snapshot is a plain object, so some tests change it before the import, to make it
 * older, incomplete or invalid.
 */
import { expect, test } from 'vitest';
import { countMessages, oldMessages, remembers, storedOn } from '../../../test/history';
import { online } from '../../../test/network';
import { Person, people } from '../../../test/person';
import { onServer } from '../../../test/sharedDatabase';

/**
 * Goes through the encoded bytes instead of using rows directly, so each use also tests the
 * format. Decoding gets the owner's id.
 */
async function snapshotOf({ phone: { app }, id }: Person, kind: 'full' | 'history' = 'full') {
  return app.decodeSnapshot((await app.buildSnapshot(app.requireSession(), kind)).bytes, id);
}
type Snapshot = Awaited<ReturnType<typeof snapshotOf>>;

const imports = ({ phone: { app } }: Person, snapshot: Snapshot) =>
  app.importSnapshot(app.requireSession(), snapshot);

/** A new device that is signed in and has not loaded anything yet. */
const newPhone = async (owner: Person) =>
  new Person(owner.name, await owner.addsDevice(), owner.username);

test('an import has the same result before, during and after the first sync', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const [chat, cleared] = [await asha.startsChat(bela), await asha.startsChat(chitra)];
  await Promise.all([asha.opens(chat), bela.opens(chat), chitra.opens(cleared)]);
  await chitra.sends(cleared, 'cleared');
  await asha.opens(cleared);
  await asha.sees(cleared, 'cleared');
  await asha.messages.clearLocalHistory(cleared);
  await asha.opens(chat);
  await asha.messages.setTimer(chat, 86400);
  const edited = await bela.sends(chat, 'at eigth');
  const hidden = await bela.sends(chat, 'hidden');
  const revoked = await bela.sends(chat, 'revoked');
  const expired = await bela.sends(chat, 'expired');
  // Both originals disappear later. Their answers must stay, but without a preview of the lost
  // text.
  for (const replyTo of [revoked, expired])
    await bela.messages.send(chat, { t: 'text', body: 'answer' }, { replyTo });
  await bela.messages.edit(expired, 'expired, edited');
  await bela.messages.edit(edited, 'at eight');
  // The edits arrive on their own time. A snapshot taken earlier could lack them.
  await expect.poll(() => storedOn(asha, 'SELECT 1 FROM message_edits')).toHaveLength(2);
  await asha.messages.deleteMessage(hidden, false);
  await asha.messages.star([edited, revoked], true);
  await asha.messages.react(edited, '👍');
  // Everything above can be in the snapshot. Everything below happens without it, and the import
  // must not undo it.
  const snapshot = await snapshotOf(asha);

  // Changes after the snapshot, before the new phones are signed in.
  const { columns = [], rows = [] } = snapshot.tables.messages ?? {};
  // Puts the expiry into the past inside the snapshot, as if it had been imported long after it
  // was made.
  rows
    .find(([id]) => id === expired.id)
    ?.splice(columns.indexOf('expires_at'), 1, '2020-01-01T00:00:00Z');
  await onServer((query) => query('delete from public.messages where id = $1', [expired.id]));
  await bela.messages.deleteMessage(revoked, true);
  await bela.sends(chat, 'missed');
  await bela.messages.setTimer(chat, 604800);
  // One phone for each order of import and sync, because all of them must end up the same.
  const phones = await Promise.all([
    newPhone(asha),
    newPhone(asha),
    newPhone(asha),
    newPhone(asha),
  ]);
  // Changes after the new phones are signed in, before they import the history.
  await bela.messages.edit({ ...edited, content: 'at eight' }, 'at nine');
  await bela.messages.react(edited, '❤️');
  await bela.messages.send(chat, { t: 'text', body: 'late answer' }, { replyTo: edited });

  const looksAround = async (phone: Person) => {
    await phone.chats.load();
    for (const id of [cleared, chat]) await phone.opens(id);
  };
  const [before, during, synced, after] = phones;
  await imports(before, snapshot);
  // Runs both at once, so rows from the import and from the sync can meet in either order.
  await Promise.all([imports(during, snapshot), looksAround(during)]);
  await synced.chats.load();
  await imports(synced, snapshot);
  await looksAround(after);
  await imports(after, snapshot);
  expect(after.messages.chats[chat]?.messages.map(({ content }) => content)).toContain('at nine');
  // A second import of the same snapshot must change nothing.
  await imports(after, snapshot);

  for (const phone of phones) {
    const everything = ['messages', 'message_edits'].map((table) =>
      storedOn(phone, `SELECT * FROM ${table}`),
    );
    // Searches the raw rows, because text that is merely hidden on the screen would still be
    // stored. The comma in the pattern also finds 'expired, edited'.
    expect(JSON.stringify(await Promise.all(everything))).not.toMatch(
      /"(hidden|revoked|expired|cleared)[",]/,
    );
    await looksAround(phone);
    // 'missed' and the second timer change were sent after the snapshot and before the phones were
    // signed in, so these two appear as unreadable.
    const unread = 'This message was sent before this device was linked.';
    await phone.sees(cleared);
    await phone.sees(
      chat,
      'Disappearing messages: 24 hours',
      'at nine',
      undefined,
      'answer',
      'answer',
      unread,
      unread,
      'late answer',
    );
    // The first entry is the notice about the timer. The edited message follows it.
    const [, first, ...others] = phone.messages.chats[chat]?.messages ?? [];
    expect(first?.starred).toBe(true);
    // The first reaction comes from the snapshot, the second was sent after it.
    expect(first?.reactions.map(({ emoji }) => emoji)).toEqual(['👍', '❤️']);
    // Only the late answer has a preview, and it shows the newest text of its original.
    expect(others.flatMap(({ replyPreview }) => replyPreview ?? [])).toEqual([
      expect.stringContaining('at nine'),
    ]);
    const { databaseService, messagingStore } = phone.phone.app;
    // The newer timer wins, although the message that announced it cannot be read here.
    expect(await databaseService.getDisappearingTimer(chat)).toBe(604800);
    // The first edit comes from the snapshot and the second from the sync. Together they form one
    // history.
    expect(await messagingStore.getEdits(edited.id)).toMatchObject([
      { previousText: 'at eigth' },
      { newText: 'at nine' },
    ]);
    expect(await messagingStore.search('nine')).toMatchObject([{ id: edited.id }]);
  }
});

test('a link includes the newest 200 messages of a chat, without data that only applies to the old device', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const messages = oldMessages(chat, 250);
  // Index 249 is the newest message. Its unfinished sending cannot go on elsewhere, so it arrives
  // as 'failed'.
  Object.assign(messages[249] ?? {}, { status: 'sending' });
  Object.assign(messages[248] ?? {}, { messageType: 'unavailable' });
  // The path is valid only on the old device, so the import keeps the media id without it.
  Object.assign(messages[247] ?? {}, { media: { mediaId: 'photo', localUri: 'file:///here' } });
  await asha.phone.app.databaseService.saveMessages(messages);
  const snapshot = await snapshotOf(asha, 'history');
  expect([snapshot.settings, snapshot.tables.call_logs]).toEqual([undefined, undefined]);

  const phone = await newPhone(asha);
  await imports(phone, snapshot);
  const carried = await phone.phone.app.databaseService.getMessages(chat, 300);
  // The unreadable message 248 is not counted. The newest 200 are therefore 249 and 247 down to
  // 49, which makes 49 the oldest.
  expect([carried.length, carried[0]?.id]).toEqual([200, messages[49]?.id]);
  expect(carried.slice(-2).map(({ status, media }) => [status, media])).toEqual([
    ['sent', { mediaId: 'photo' }],
    ['failed', undefined],
  ]);
});

test('chats can be used, and even cleared, while a backup of them is written', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await remembers(asha, chat, 10_000);
  const { buildSnapshot, requireSession, decodeSnapshot } = asha.phone.app;
  let clearing: Promise<unknown> | undefined;
  const order: string[] = [];
  const { bytes } = await buildSnapshot(requireSession(), 'full', () => {
    // Starts at the first progress report and only once, while most messages are still to be read.
    clearing ??= asha.messages.clearLocalHistory(chat).then(() => order.push('cleared'));
  });
  order.push('written');
  await clearing;
  // If building held a transaction throughout, clearing could finish only after it.
  expect(order).toEqual(['cleared', 'written']);
  const { tables } = await decodeSnapshot(bytes, asha.id);
  // Rows are read in portions, so those cleared in the meantime are absent from the snapshot.
  expect(tables.messages?.rows.length).toBeLessThan(10_000);
});

test('scrolling up requests no messages from the backend that were imported or cleared', async () => {
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const chats = [await asha.startsChat(bela), await asha.startsChat(chitra)] as const;
  for (const chat of chats) {
    await asha.opens(chat);
    for (let index = 0; index < 60; index++) await asha.sends(chat, `number ${index}`);
    await asha.opens(chat);
  }
  await asha.messages.clearLocalHistory(chats[1]);
  const phone = await newPhone(asha);
  await imports(phone, await snapshotOf(asha));

  let pages = 0;
  phone.phone.setNetwork(async (send) => {
    const response = await online(send);
    // Recognizes requests for older messages by their filter on the time.
    if (response.url.includes('created_at=lt.')) pages++;
    return response;
  });
  for (const chat of chats) await phone.opens(chat);
  const known = await storedOn(phone, 'SELECT since FROM known_history ORDER BY since');
  const [oldest] = await storedOn(phone, 'SELECT min(created_at) AS since FROM messages');
  // Two such requests are made for both chats together. The chat that was not cleared is known
  // back to its oldest stored message.
  expect([pages, known]).toEqual([2, [{ since: '' }, oldest]]);
});

test('an import never brings back older privacy settings, not even for a moment', async () => {
  const [asha] = await people('asha');
  // Taken before the change below, so it holds the older privacy setting.
  const snapshot = await snapshotOf(asha);
  await asha.phone.app.updatePrivacySettings({ showOnline: false });
  const tablet = await asha.takesTablet();
  const { getState, subscribe } = tablet.phone.app.useSettingsStore;
  // The newer setting must have arrived first. Otherwise the list below could record the default
  // value.
  await expect.poll(() => getState().showOnline).toBe(false);
  const shown: boolean[] = [];
  // Records every change, because a final check alone would miss an older value that appears
  // briefly.
  subscribe(({ showOnline }) => shown.push(showOnline));
  await imports(tablet, snapshot);
  expect(shown).not.toContain(true);
});

test('a row that cannot be stored undoes the whole import', async () => {
  const [asha, bela] = await people('asha', 'bela');
  await remembers(asha, await asha.startsChat(bela), 3000);
  const snapshot = await snapshotOf(asha);
  // The row lacks a required column, so the database refuses it in the middle of the import.
  snapshot.tables.call_logs = { columns: ['id'], rows: [['a call without a time']] };
  const phone = await newPhone(asha);
  await expect(imports(phone, snapshot)).rejects.toThrow('NOT NULL');
  expect(await countMessages(phone)).toBe(0);
});

test('if not all messages fit, a snapshot contains the newest ones with their reactions', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  const messages = oldMessages(chat, 5000);
  await asha.phone.app.databaseService.saveMessages(messages);
  // Each reaction's id contains the id of its message, which makes it easy to check that both were
  // carried together.
  await storedOn(
    asha,
    `INSERT INTO message_updates (id, target_id, conversation_id, actor_id, at, payload_json)
    SELECT 'reaction to ' || id, id, conversation_id, '', '', '{}' FROM messages`,
  );
  const addRows = (count: number) =>
    storedOn(
      asha,
      `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT ${count})
      INSERT INTO message_stars (message_id, conversation_id, starred, updated_at)
      SELECT random(), '', 0, '' FROM n`,
    );
  // These rows come before the messages. Two portions of 2000 messages with as many reactions
  // bring the total to about 499,000. The last 1000 messages would add 2000 rows, which no longer
  // fit.
  await addRows(491_000);
  const { buildSnapshot, requireSession, decodeSnapshot } = asha.phone.app;
  const { bytes, leftOut } = await buildSnapshot(requireSession(), 'full');
  const { tables } = await decodeSnapshot(bytes, asha.id);
  const ids = (table: keyof typeof tables) => tables[table]?.rows.map(([id]) => id).sort();
  const newest = messages.slice(1000).map(({ id }) => id);
  // The newest message of the portion that was refused.
  expect(leftOut).toBe(messages[999]?.createdAt);
  expect(ids('messages')).toEqual(newest.toSorted());
  expect(ids('message_updates')).toEqual(newest.map((id) => `reaction to ${id}`).sort());

  // Now there are 500,000 stars. Only messages may be left out, so the build fails when the other
  // tables alone are too large.
  await addRows(9000);
  await expect(buildSnapshot(requireSession(), 'full')).rejects.toThrow('Transfer is too large');
});

test("payloads of newer kinds from many strangers don't make a backup too large", async () => {
  const [asha] = await people('asha');
  await storedOn(
    asha,
    `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT 12)
    INSERT INTO newer_payloads (id, target_id, conversation_id, sender_device_id, sender_user_id,
      message_type, created_at, app_version, payload)
    SELECT i, i, 'chat', '', i, 'text', 1000 + i, '', printf('%.*c', 1000000, 'x') FROM n`,
  );
  const { tables } = await snapshotOf(asha);
  // Each of the 12 payloads has a million characters and the limit is 10 million, so the newest
  // ten remain, 3 to 12.
  const newest = Array.from({ length: 10 }, (_, index) => String(index + 3));
  expect(tables.newer_payloads?.rows.map(([id]) => id)).toEqual(newest);
});

test('messages missing between two imported histories are shown as unreadable, also on the next phone', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  await bela.sends(chat, 'first');
  await asha.sees(chat, 'first');
  // Ends with 'first'. The later snapshot will start after 'missed', so neither of the two
  // contains that message.
  const backup = await snapshotOf(asha);
  await bela.sends(chat, 'missed');
  // More than a page, so that loading older messages from the newest one stops among them.
  const later = Array.from({ length: 55 }, (_, index) => `later ${index}`);
  for (const text of later) await bela.sends(chat, text);
  await asha.sees(chat, 'first', 'missed', ...later);
  const linked = await snapshotOf(asha, 'history');
  // As if there were more than the 200 messages that a link includes.
  linked.tables.messages?.rows.splice(0, 2);
  // Other versions of the app may not know gaps.
  delete linked.gaps;

  const unread = 'This message was sent before this device was linked.';
  const all = ['first', unread, ...later];
  const second = await newPhone(asha);
  // The newer history is imported first, so the older one has to be fitted in before it and the
  // gap between them noticed.
  await imports(second, linked);
  await imports(second, backup);
  const third = await newPhone(asha);
  // This phone gets everything from a single snapshot, so the gap has to be carried in it.
  await imports(third, await snapshotOf(second));

  for (const phone of [second, third]) {
    await phone.opens(chat);
    const shown = () => phone.messages.chats[chat];
    // A jump stops where messages are missing, and scrolling on loads them.
    const [first] = await phone.phone.app.messagingStore.search('first');
    await phone.messages.jumpTo(chat, String(first?.id));
    // The messages after the gap are stored too, but showing them right below would hide that one
    // is missing.
    expect(shown()?.messages.map(({ content }) => content)).toEqual(['first']);
    while (shown()?.hasNewer) await phone.messages.loadNewer(chat);
    await phone.sees(chat, ...all);
  }
  const fourth = await newPhone(asha);
  await imports(fourth, await snapshotOf(third));
  await fourth.opens(chat);
  // Comes to the gap from the newest message upwards, where the phones above reached it from the
  // oldest.
  while (fourth.messages.chats[chat]?.hasMore) await fourth.messages.loadOlder(chat);
  await fourth.sees(chat, ...all);
});
