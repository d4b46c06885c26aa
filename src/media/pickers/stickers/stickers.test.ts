/*
 * Tests stickers from the store up to delivery between two people. The first two tests give each
 * person an app with its own store and files, and follow a sticker from the sender's lists to the
 * receiver's message. The last one calls the store directly to check order and limits.
 */
import { expect, test } from 'vitest';
import { people } from '../../../../test/person.ts';
import { MAX_RECENTS, type StickerItem, useStickerStore } from './stickerStore';

/**
 * The store doesn't check ids against the packs, so made-up ones such as "s1" work too.
 */
const bundled = (id: string): StickerItem => ({
  kind: 'bundled',
  pack: 'halu-faces',
  id,
  emoji: '😀',
});

test('a sticker made from a photo can be sent, saved by others and deleted', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  // This store belongs to Asha's app and hides the imported one, which only the last test uses.
  const { stickerService, useStickerStore } = asha.phone.app;
  const stickersOf = ({ phone, id }: typeof asha) =>
    phone.app.useStickerStore.getState().forUser(id);

  asha.phone.values.set('picked file', JSON.stringify({ uri: 'photo', width: 1200, height: 801 }));
  const item = await stickerService.createFromPhoto();
  if (!item) throw new Error('There is no sticker.');
  // Together with the sending below, this puts the sticker in all three lists, so the deletion at
  // the end has to clear each of them.
  useStickerStore.getState().toggleFavourite(asha.id, item);
  await stickerService.send(chat, item);
  expect(stickersOf(asha)).toEqual({ recents: [item], favourites: [item], custom: [item] });

  await bela.sees(chat, 'Sticker');
  const [message] = bela.messages.chats[chat]?.messages ?? [];
  if (!message) throw new Error('There is no message.');
  const saved = await bela.phone.app.stickerService.saveReceived(message);
  // Bela's copy has an id of its own, because saving generates a new one.
  expect(stickersOf(bela).custom).toEqual([saved]);
  const [file] = bela.phone.app.documentFolder.folder('halu-stickers').list().files;
  const content = JSON.parse(new TextDecoder().decode(await file?.read()));
  // The largest centred square of 1200 by 801 has a side of 801 and starts at (1200 - 801) / 2 =
  // 199.5, which is expected as 199.
  const middle = { originX: 199, originY: 0, width: 801, height: 801 };
  expect(content).toEqual({ side: 512, part: middle });

  await stickerService.removeCustom(item);
  expect(stickersOf(asha)).toEqual({ recents: [], favourites: [], custom: [] });
  // Removing the sticker has to delete its file as well as its list entries.
  expect(asha.phone.app.documentFolder.folder('halu-stickers').list().files).toEqual([]);
});

test('a sticker of the app is sent as its name only, and is listed once among the recent ones', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await bela.opens(chat);
  // Each sending is awaited, so the order is fixed. The second "grin" moves the existing entry to
  // the front instead of adding a third.
  for (const id of ['grin', 'joy', 'grin'])
    await asha.phone.app.stickerService.send(chat, bundled(id));
  const { recents } = asha.phone.app.useStickerStore.getState().forUser(asha.id);
  expect(recents.map(({ id }) => id)).toEqual(['grin', 'joy']);

  await bela.sees(chat, '😀 Sticker', '😀 Sticker', '😀 Sticker');
  const [message] = bela.messages.chats[chat]?.messages ?? [];
  expect(message).toMatchObject({ ext: { ref: { pack: 'halu-faces', id: 'grin' } } });
  // Nothing is saved, because a bundled sticker's message carries a reference and no media.
  expect(message && (await bela.phone.app.stickerService.saveReceived(message))).toBeNull();
});

test('the list of recent stickers keeps the newest, and a favourite that is added again is in front', () => {
  const { addRecent, toggleFavourite, forUser } = useStickerStore.getState();
  // Adds 25 stickers, s0 to s24, which is one more than fits. The oldest, s0, drops out, so s1 is
  // last.
  for (let i = 0; i <= MAX_RECENTS; i++) addRecent('asha', bundled(`s${i}`));
  const { recents } = forUser('asha');
  expect(recents).toHaveLength(MAX_RECENTS);
  expect([recents[0]?.id, recents.at(-1)?.id]).toEqual([`s${MAX_RECENTS}`, 's1']);

  // "grin" is added, "joy" goes in front of it, then "grin" is removed and added again, which puts
  // it first.
  for (const id of ['grin', 'joy', 'grin', 'grin']) toggleFavourite('asha', bundled(id));
  expect(forUser('asha').favourites.map(({ id }) => id)).toEqual(['grin', 'joy']);
  // Changes for one account must not leak into the empty lists that others share.
  expect(forUser('bela').favourites).toEqual([]);
});
