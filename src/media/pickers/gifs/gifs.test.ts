/*
 * Follows GIFs from the server's reply to the delivered message. The first tests feed malformed
 * results and advertisements to the parser and check how rows are built. The next one replaces the
 * function client, so that it can queue replies and inspect requests. The last one sends from one
 * simulated phone to another, with a local HTTP server in the role of the app's server, because
 * the bytes are really downloaded.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { FunctionsHttpError } from '@supabase/supabase-js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { supabase } from '@/core/backend';
import { people } from '../../../../test/person.ts';
import type { GifAd, GifItem } from './gifPage';
import { parseGifPage } from './gifPage';
import { buildRows } from './gifRows';
import { GifNotConfiguredError, GifService } from './gifService';

/**
 * A path that the parser accepts. The case with an address on another host shows that such a
 * result is dropped.
 */
const PATH = '/functions/v1/gifs?m=a';
const result = { id: 'a', preview: { path: PATH }, send: { path: PATH } };
/**
 * The base for the cases below, which each change one field. With a single result, 1 is the last
 * possible place.
 */
const ad = { html: '<b>', width: 728, height: 90, index: 1 };

test.each([
  [
    { ...result, title: 'x'.repeat(200), slug: 'a b' },
    { title: 'x'.repeat(140), slug: undefined },
  ],
  [result, { title: '', width: 1, height: 1, sendWidth: 0, sendMime: 'video/mp4' }],
  [
    { ...result, width: 9, height: 5 },
    { width: 9, height: 5, sendWidth: 9, sendHeight: 5 },
  ],
  [{ ...result, id: 7 }, null],
  [{ ...result, send: { path: 'https://evil.example/a.gif' } }, null],
  [null, null],
])(
  'untrusted fields of a result are corrected, and unusable results are skipped (%#)',
  (entry, item) => {
    // An expected item of null means that the entry is skipped without an error and the list stays
    // empty.
    const { items } = parseGifPage({ results: [entry] });
    expect(items).toEqual(item ? [expect.objectContaining(item)] : []);
  },
);

test.each([
  [ad, 1],
  [{ ...ad, index: 99 }, 1],
  [{ ...ad, index: -3 }, 0],
  [{ ...ad, width: 729 }, null],
  [{ ...ad, height: 49 }, null],
  [{ ...ad, html: '' }, null],
  [{ ...ad, html: 'x'.repeat(65_537) }, null],
])(
  'an advertisement needs a valid size, and gets a place among the results (%#)',
  (entry, index) => {
    // The null entry is dropped but still counts for the key, so the advertisement after it is
    // "ad-p2-1": the next cursor and its position in the reply. There is one result, so index 99
    // becomes 1, and -3 becomes 0.
    const { ads } = parseGifPage({ results: [result], ads: [null, entry], next: 'p2' });
    expect(ads.map((parsed) => [parsed.key, parsed.index])).toEqual(
      index === null ? [] : [['ad-p2-1', index]],
    );
  },
);

test('an advertisement has its own row, and is not shown before the result after it has loaded', () => {
  const items = ['1', '2', '3', '4', '5'].map((id) => ({ id }) as GifItem);
  // Given in descending order, so the rows can't depend on the order of the list. The one at 3
  // splits the results after the third, which leaves "3" alone in its row. The one at 5 is held
  // back, because there is no sixth result yet.
  const ads = [5, 3, 0].map((index) => ({ key: `ad${index}`, index }) as GifAd);
  expect(buildRows(items, ads).map(({ key }) => key)).toEqual(['ad0', '1|2', '3', 'ad3', '4|5']);
});

test("requests have the server's format, and are repeated only after a while or a failure", async () => {
  const asked = vi.fn();
  // `functions` is a getter of the client, so the getter itself is replaced.
  vi.spyOn(supabase, 'functions', 'get').mockReturnValue({ invoke: asked } as never);
  onTestFinished(() => void vi.restoreAllMocks());
  // Each call queues one reply, and requests use them up in order.
  const answer = (data: object) => asked.mockResolvedValueOnce({ data, error: null });
  const fail = (status: number) =>
    asked.mockResolvedValueOnce({
      data: null,
      error: new FunctionsHttpError(Response.json({ error: 'Too many' }, { status })),
    });
  // A new instance starts with nothing stored, unlike the shared `gifService`.
  const service = new GifService();

  fail(500);
  await expect(service.status()).rejects.toThrow('Too many');
  answer({ configured: true, provider: 'klipy' });
  await service.status();
  expect(await service.status()).toMatchObject({ configured: true, provider: 'klipy' });
  // Three calls make two requests: the failure wasn't stored, so the second call asked again, and
  // the third got the stored answer.
  expect(asked).toHaveBeenCalledTimes(2);

  answer({ results: [result], provider: 'other' });
  expect(await service.fetchPage(' mango ', '')).toMatchObject({ next: null, provider: null });
  // The empty cursor and the missing advertisement context are undefined in the request, which
  // this comparison treats as absent.
  const body = { action: 'search', q: 'mango', limit: 24, kind: 'gifs' };
  expect(asked).toHaveBeenLastCalledWith('gifs', { body });
  fail(503);
  await expect(service.fetchPage('  ', 'p2', undefined, 'stickers')).rejects.toThrow(
    GifNotConfiguredError,
  );
  // The blank query asks for trending results, and stickers have pages of 32 instead of 24.
  const next = { action: 'trending', pos: 'p2', limit: 32, kind: 'stickers' };
  expect(asked).toHaveBeenLastCalledWith('gifs', { body: next });
});

test('a GIF is sent as an attachment, and a copy is kept on this device', async () => {
  // Only /gif is found. The address with an added "s" gets a 404, which must appear as the
  // download error.
  const provider = createServer((request, response) => {
    response.writeHead(request.url === '/gif' ? 200 : 404).end('moving mango');
  });
  // Port 0 lets the system choose a free port, which is read from the server afterwards.
  await new Promise<void>((resolve) => provider.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void provider.close());
  const sendUri = `http://127.0.0.1:${(provider.address() as AddressInfo).port}/gif`;
  const item = {
    title: 'Mango',
    sendUri,
    sendMime: 'image/png',
    sendWidth: 40,
    sendHeight: 30,
  } as GifItem;

  const [asha, bela] = await people('asha', 'bela');
  const chat = await asha.startsChat(bela);
  await asha.opens(chat);
  await bela.opens(chat);
  const { gifService } = asha.phone.app;
  await expect(gifService.send(chat, { ...item, sendUri: `${sendUri}s` })).rejects.toThrow(
    'Could not download the GIF',
  );
  // Both calls send the same image/png item. The GIF arrives as video/mp4, while the sticker keeps
  // its type.
  await gifService.send(chat, item);
  await gifService.sendSticker(chat, item);

  await bela.sees(chat, 'GIF', 'Sticker');
  for (const { phone, messages } of [asha, bela]) {
    const { mediaRepository, fileAt } = phone.app;
    const [gif, sticker] = messages.chats[chat]?.messages ?? [];
    expect(gif).toMatchObject({
      ext: { title: 'Mango' },
      media: { mimeType: 'video/mp4', width: 40 },
    });
    expect(sticker?.media?.mimeType).toBe('image/png');
    if (!gif?.media) throw new Error('There is no GIF.');
    // Checked before the download below, so that it sees only what sending left behind: a copy on
    // the sender's phone and none on the other.
    expect(mediaRepository.findCached(gif.media) !== null).toBe(phone === asha.phone);
    const content = await fileAt(await mediaRepository.downloadDecrypted(gif.media)).read();
    expect(new TextDecoder().decode(content)).toBe('moving mango');
  }
});
