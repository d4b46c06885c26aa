/*
 * Checks the GIF search store without a server or real waiting. The methods of gifService are
 * replaced by spies, and fake timers control the typing delay. Most tests begin with opened(),
 * which leaves a store that has already made its first search with an empty text; the calls of
 * fetchPage then show which searches followed. Answers queued with the "Once" methods are used
 * before the default of beforeEach.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { GifAd, GifItem, GifPage } from './gifPage';
import { createGifSearch } from './gifSearch';
import { GifNotConfiguredError, gifService } from './gifService';

/**
 * Each letter of ids becomes a result with that id, so "abc" stands for three GIFs. The other
 * fields are left out because these tests don't read them.
 */
const page = (ids: string, changes: Partial<GifPage> = {}): GifPage => ({
  items: [...ids].map((id) => ({ id }) as GifItem),
  ads: [],
  next: null,
  provider: 'klipy',
  ...changes,
});
const status = vi.spyOn(gifService, 'status');
const fetchPage = vi.spyOn(gifService, 'fetchPage');
vi.spyOn(gifService, 'categories').mockResolvedValue([]);

beforeEach(() => {
  vi.useFakeTimers();
  status.mockReset().mockResolvedValue({ configured: true, provider: 'klipy', at: 0 });
  fetchPage.mockReset().mockResolvedValue(page('abc'));
});

/**
 * Advancing by 0 ms lets waiting promises and due timers finish, so that the first page is there
 * on return.
 */
async function opened() {
  const store = createGifSearch('gifs', false);
  await store.getState().start();
  store.getState().setPlace(390, 'en');
  await vi.advanceTimersByTimeAsync(0);
  return {
    store,
    shown: () =>
      store
        .getState()
        .items.map(({ id }) => id)
        .join(''),
  };
}
const queries = () => fetchPage.mock.calls.map(([query]) => query);

// Each pause of 349 ms is one short of the delay of 350 ms, and each letter starts the delay
// again. The single millisecond after that sends "man", while "m" and "ma" are never sent.
test('a search starts when the person stops typing, and an empty field shows popular GIFs at once', async () => {
  const { store, shown } = await opened();
  expect([shown(), queries()]).toEqual(['abc', ['']]);
  for (const query of ['m', 'ma', 'man']) {
    store.getState().setQuery(query);
    await vi.advanceTimersByTimeAsync(349);
  }
  expect(queries()).toEqual(['']);
  await vi.advanceTimersByTimeAsync(1);
  store.getState().setQuery('');
  await vi.advanceTimersByTimeAsync(0);
  expect(queries()).toEqual(['', 'man', '']);
});

// The answer to "old" is held back until "new" is on screen. Without the check in the store, it
// would replace the newer results.
test('a response that arrives after a newer search is dropped', async () => {
  const { store, shown } = await opened();
  const late = Promise.withResolvers<GifPage>();
  fetchPage.mockReturnValueOnce(late.promise).mockResolvedValueOnce(page('new'));
  for (const query of ['old', 'new']) {
    store.getState().setQuery(query);
    await vi.advanceTimersByTimeAsync(350);
  }
  late.resolve(page('old'));
  await vi.advanceTimersByTimeAsync(0);
  expect(shown()).toBe('new');
});

// The loop calls loadMore once per letter, five times, yet one request follows because the others
// come while it is running. The second page repeats "c", which is dropped. Its advertisement moves
// from index 0 to 3, as three results are already in front of it.
test('further pages add only new results, and their advertisements are in the right place', async () => {
  const ads = [{ index: 0 } as GifAd];
  fetchPage.mockResolvedValueOnce(page('abc', { next: '2' }));
  const { store, shown } = await opened();
  fetchPage.mockResolvedValueOnce(page('cde', { ads }));
  for (const _ of 'twice') store.getState().loadMore();
  await vi.advanceTimersByTimeAsync(0);
  expect(fetchPage).toHaveBeenCalledTimes(2);
  expect(shown()).toBe('abcde');
  expect(store.getState().ads).toEqual([{ index: 3 }]);
});

// The text of the error is kept as failure next to the old results, whereas GifNotConfiguredError
// changes the status of the whole picker.
test('after a failure the results stay, and a server without GIF search is reported', async () => {
  const { store, shown } = await opened();
  fetchPage.mockRejectedValueOnce(new Error('GIF search failed'));
  store.getState().setQuery('mango');
  await vi.advanceTimersByTimeAsync(350);
  expect([shown(), store.getState().failure]).toEqual(['abc', 'GIF search failed']);
  fetchPage.mockRejectedValueOnce(new GifNotConfiguredError());
  store.getState().setQuery('');
  await vi.advanceTimersByTimeAsync(0);
  expect(store.getState()).toMatchObject({ status: 'not-configured', isLoading: false });
});

test('stickers are only searched at one provider, and the demo sends no requests', async () => {
  status.mockResolvedValue({ configured: true, provider: 'tenor', at: 0 });
  const stickers = createGifSearch('stickers', false);
  await stickers.getState().start();
  expect(stickers.getState().status).toBe('not-configured');

  // Forgets the call made for the stickers, so that the last check counts the demo alone.
  status.mockClear();
  const demo = createGifSearch('gifs', true);
  await demo.getState().start();
  expect(demo.getState().status).toBe('unavailable');
  expect(status).not.toHaveBeenCalled();
});
