/*
 * Sends payloads of kinds that the app can't parse, then checks what becomes of them in the
 * receiver's `newer_payloads` table. An update is imitated by rewriting the stored text into kinds
 * that the parser knows and then restarting, so that `readAfterUpdate` finds something to read.
 * The first test follows the payloads through a snapshot to a second device, the other one their
 * removal.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { flood } from '../../../test/flood';
import { storedOn } from '../../../test/history';
import { type Person, people } from '../../../test/person';
import type { MessagePayload } from '../format/payload';

/** Kinds that this version can't read, with the words that make them readable. */
const NEWER = {
  hologram: 'text',
  'a parrot that dances': '🦜',
  'on Monday': '2026-12-28T10:00:00Z',
};

const sendsNewer = (sender: Person, chat: string, payloads: object[]) =>
  flood(
    sender.phone.app,
    payloads.map((payload) => ({ chat, payload: payload as MessagePayload })),
  );

/** The app starts again as a version that can read the newer kinds. */
async function updates(person: Person) {
  // Each pass touches all rows, but `replace` leaves a payload without the word as it was. `{ t:
  // 'hologram', body }` becomes `{ t: 'text', body }`, which `parsePayload` accepts. This has to
  // happen before the restart, because kept payloads are read at a start.
  for (const [newer, known] of Object.entries(NEWER))
    await storedOn(
      person,
      `UPDATE newer_payloads SET app_version = '0.9.0', payload = replace(payload, '${newer}', '${known}')`,
    );
  await person.restarts();
  person.startsApp();
}

const kept = (person: Person) => storedOn(person, 'SELECT * FROM newer_payloads');

test('an app update shows earlier messages, reactions and edits of newer kinds, also on a new phone', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  const first = await asha.sends(chat, 'at eight');
  await bela.sees(chat, 'at eight');
  bela.closes(chat);
  // The reaction and the edit have known types but values that can't be read, so they are kept
  // like the unknown type. The chat is closed first, so that new messages count as unread.
  await sendsNewer(asha, chat, [
    { t: 'hologram', body: 'look at this' },
    { t: 'reaction', target: first.id, emoji: 'a parrot that dances' },
    { t: 'edit', targetId: first.id, newText: 'at nine', editedAt: 'on Monday' },
  ]);
  const unread = "This message couldn't be decrypted.";
  await bela.chats.load();
  // Three rows arrived, but only the hologram counts, as reactions and edits are never shown as
  // messages.
  await bela.seesInList(chat, { unreadCount: 1 });
  // A start of the same version changes nothing.
  await bela.restarts();
  bela.startsApp();
  await bela.opens(chat);
  await bela.sees(chat, 'at eight', unread);
  bela.closes(chat);

  const { app } = bela.phone;
  // The snapshot is built while the payloads are still waiting, so the new phone depends on it to
  // get them.
  const { bytes } = await app.buildSnapshot(app.requireSession(), 'full');
  const newPhone = await bela.takesTablet();
  const { decodeSnapshot, importSnapshot, requireSession } = newPhone.phone.app;
  await importSnapshot(requireSession(), await decodeSnapshot(bytes, bela.id));

  for (const phone of [bela, newPhone]) {
    expect(await kept(phone)).toHaveLength(3);
    await updates(phone);
    await phone.seesInList(chat, { unreadCount: 0, lastMessage: { content: 'look at this' } });
    await phone.opens(chat);
    await phone.sees(chat, 'at nine', 'look at this');
    // `readAfterUpdate` passes no member names, so the sender's name can only come from the kept
    // row.
    expect(phone.messages.chats[chat]?.messages).toMatchObject([
      { reactions: [{ emoji: '🦜' }], senderName: 'asha' },
      { messageType: 'text', senderName: 'asha' },
    ]);
    expect(await kept(phone)).toEqual([]);
  }
});

test('payloads of newer kinds are deleted with their chat, and limited in size for each sender', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const [chat, group] = [await asha.startsChat(bela), await asha.startsGroup('Trip', bela)];
  await sendsNewer(asha, chat, [{ t: 'hologram', body: 'hello' }, { t: 'gesture' }]);
  await bela.chats.load();
  expect(await kept(bela)).toHaveLength(2);
  await bela.messages.clearLocalHistory(chat);
  expect(await kept(bela)).toEqual([]);

  const reaction = { t: 'reaction', target: randomUUID(), emoji: 'a parrot that dances' };
  await sendsNewer(asha, group, Array(24).fill(reaction));
  await bela.chats.load();
  await storedOn(bela, "UPDATE newer_payloads SET payload = printf('%.*c', 500000, 'x')");
  await sendsNewer(asha, group, [reaction]);
  await bela.chats.load();
  // The 24 enlarged payloads have 12,000,000 characters together. The limit is applied only when
  // another newer payload is stored, hence the last reaction, after which 20 of 25 rows are left.
  expect(await kept(bela)).toHaveLength(20);
});
