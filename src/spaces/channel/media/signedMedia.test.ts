/*
 * Runs the signing queue, its cache and originalUrl against a stubbed fetch that records every
 * batch in requests. The stub signs an address by returning a path for it, but returns one
 * containing "direct" unchanged, which must end up as null. The cache lives in the module and is
 * not emptied between tests, so each signing test uses addresses of its own.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { clientStorage, SESSION_KEY } from '@/core/auth/clientStorage';
import { SUPABASE_URL } from '@/core/backend';
import { noticeServerTime } from '@/core/serverClock';
import { originalUrl, signedMediaUri } from './signedMedia';

const address = (name: string | number) => `https://static.klipy.com/${name}.gif`;
const pathOf = (url: string) =>
  `/functions/v1/gifs?m=${Buffer.from(url).toString('base64url')}&s=1`;
let requests: string[][];

beforeEach(async () => {
  const session = { access_token: 'a', refresh_token: 'r', expires_at: Number.MAX_SAFE_INTEGER };
  await clientStorage.setItem(SESSION_KEY, JSON.stringify(session));
  requests = [];
  // Lets the fake clock run along with real time, so the 25 ms timer of the queue fires without
  // help from a test.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    const { urls } = JSON.parse(body) as { urls: string[] };
    requests.push(urls);
    return Response.json({
      paths: urls.map((url) => (url.includes('direct') ? url : pathOf(url))),
    });
  });
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

test('addresses are signed in batches of up to sixty, each address once', async () => {
  const urls = Array.from({ length: 61 }, (_, number) => address(number));
  // These are 62 calls, but the second call for address 0 shares the pending promise of the first.
  // So 61 addresses are queued and split into 60 and 1.
  const signed = await Promise.all([...urls, address(0)].map(signedMediaUri));
  expect(requests.map(({ length }) => length)).toEqual([60, 1]);
  expect(signed).toEqual([...urls, address(0)].map((url) => SUPABASE_URL + pathOf(url)));
});

test('an address outside our server is refused, and only requested again after 30 seconds', async () => {
  const both = () => Promise.all([address('direct'), address('good')].map(signedMediaUri));
  expect(await both()).toEqual([null, SUPABASE_URL + pathOf(address('good'))]);
  // After 10 s both answers are still fresh. After 31 s only the refusal has expired, which gives
  // the request of one. The last step also outlasts the 6,000,000 ms of the signed address, so
  // both are requested.
  for (const waitMs of [10_000, 21_000, 6_000_000]) {
    vi.advanceTimersByTime(waitMs);
    await both();
  }
  expect(requests.map(({ length }) => length)).toEqual([2, 1, 2]);
});

test("only a provider's address is read from a signed address", () => {
  // The first address encodes to text with both "-" and "_", so it only survives if originalUrl
  // turns them back into "+" and "/".
  const hidden = [address('a?b=~~~'), 'http://static.klipy.com/a.gif', 'https://evil.test/a.gif'];
  expect([...hidden.map(pathOf), '/gifs?m=a', '/gifs'].map(originalUrl)).toEqual([
    hidden[0],
    null,
    null,
    null,
    null,
  ]);
});

test("a signed address is renewed before it expires, even if the device's clock was set back", async () => {
  await signedMediaUri(address('old'));
  const later = Date.now() + 6_000_000;
  vi.setSystemTime(later - 86_400_000);
  noticeServerTime(later);
  await signedMediaUri(address('old'));
  expect(requests).toHaveLength(2);
});
