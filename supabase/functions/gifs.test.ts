/*
 * Runs the GIF function in a backend of its own, with one local HTTP server answering for the
 * providers. The global `fetch` is replaced so that each https request reaches that server with
 * its host moved into the path. Tests register responses in `answers` under such a path and read
 * what was asked from `requests`. Both are emptied before each test and the key is set again, so a
 * test has to register what it needs before it asks.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { SupabaseClient } from '@supabase/supabase-js';
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { ownBackend } from '../../test/backend.ts';

// A folder of functions with its own `.env` file.
const functionsFolder = mkdtempSync(path.join(tmpdir(), 'functions-'));
const handler = path.join(import.meta.dirname, 'gifs/handler.ts');
mkdirSync(path.join(functionsFolder, 'gifs'));
// The copy only re-exports the real handler by its absolute path, so the tests run the real code
// next to an `.env` file that they can change.
writeFileSync(path.join(functionsFolder, 'gifs/handler.ts'), `export * from '${handler}';`);
/**
 * Replaces the whole file, so a key that was set earlier is gone and one provider at most is
 * configured.
 */
const setKey = (line: string) => writeFileSync(path.join(functionsFolder, '.env'), line);

const backend = await ownBackend({ functionsFolder });
const asha = await backend.signedIn('asha');

/** Responses of the server that stands in for all providers, by host and path. */
const answers = new Map<string, { type?: string; body: unknown; location?: string }>();
const requests: IncomingMessage[] = [];
const provider = createServer((request, response) => {
  // Recorded before the lookup, so requests without a registered answer count too.
  requests.push(request);
  // The query is cut off: `/api.klipy.com/api/v1/secret/gifs/search?q=mango` finds the entry
  // without `?q=mango`.
  const answer = answers.get(request.url?.replace(/\?.*/, '') ?? '');
  const { type = 'application/json', body, location } = answer ?? { body: {} };
  // An entry with a location redirects, any other entry succeeds, and a path without an entry gets
  // 404 with an empty JSON object.
  const status = location ? 302 : answer ? 200 : 404;
  response.writeHead(status, { 'content-type': type, ...(location && { location }) });
  response.end(type === 'application/json' ? JSON.stringify(body) : body);
});
// Port 0 lets the system pick a free port, which is known only once the server listens.
await new Promise<void>((resolve) => provider.listen(0, '127.0.0.1', resolve));
const { port } = provider.address() as AddressInfo;
/**
 * Keeps the real `fetch`. The replacement would call itself without it, and the tests below use it
 * directly.
 */
const { fetch } = globalThis;
vi.stubGlobal('fetch', (input: string | URL | Request, init?: RequestInit) => {
  const url = new URL(input instanceof Request ? input.url : input);
  const isOutside = url.protocol === 'https:';
  return fetch(
    isOutside ? `http://127.0.0.1:${port}/${url.host}${url.pathname}${url.search}` : input,
    init,
  );
});
afterAll(() => void provider.close());

beforeEach(() => {
  answers.clear();
  requests.length = 0;
  setKey('KLIPY_API_KEY=secret');
});

/**
 * Returns the data of a successful call. A failure becomes one object with the HTTP status and the
 * fields of the JSON body, so that a test can compare both at once.
 */
async function ask(who: SupabaseClient, wish: object) {
  const { data, error } = await who.functions.invoke('gifs', { body: wish });
  return error ? { status: error.context.status, ...(await error.context.json()) } : data;
}

const file = (name: string, size = 1000) => ({
  url: `https://static.klipy.com/${name}`,
  width: 480,
  height: 270,
  size,
});
/**
 * Has to equal the limit in `provider.ts`, which is not exported, because the first test checks
 * both sides of it.
 */
const MAX_SEND_BYTES = 8_388_608;

test('GIFs are found and loaded without telling their provider anything about the person', async () => {
  // The hd file is one byte too large to send, so the md file, exactly at the limit, must be
  // chosen. The only webp file becomes the preview.
  const gif = {
    id: 7,
    slug: 'mango-dance',
    title: 'Mango dance',
    file: {
      hd: { mp4: file('hd.mp4', MAX_SEND_BYTES + 1) },
      md: { mp4: file('md.mp4', MAX_SEND_BYTES) },
      sm: { webp: file('sm.webp') },
    },
  };
  const ad = { type: 'ad', content: '<b>Mangoes</b>', width: 320, height: 50 };
  // The third item has no files and must vanish from the results. The ad keeps index 1, because
  // one GIF comes before it.
  const data = { data: [gif, ad, { ...gif, file: {} }], has_next: true };
  answers.set('/api.klipy.com/api/v1/secret/gifs/search', { body: { data } });
  answers.set('/static.klipy.com/md.mp4', { type: 'video/mp4', body: 'moving mango' });

  // Position 2 is requested as page 2, and `has_next` turns it into the cursor 3.
  const wish = { action: 'search', q: 'mango', pos: '2', limit: 24, kind: 'gifs' };
  const page = await ask(asha, wish);
  const media = {
    path: expect.stringMatching(/^\/functions\/v1\/gifs\?m=/),
    width: 480,
    height: 270,
  };
  expect(page).toEqual({
    results: [
      expect.objectContaining({
        id: '7',
        slug: 'mango-dance',
        preview: expect.objectContaining({ ...media, mimeType: 'image/webp' }),
        send: expect.objectContaining({ ...media, mimeType: 'video/mp4' }),
      }),
    ],
    ads: [{ html: '<b>Mangoes</b>', width: 320, height: 50, index: 1 }],
    next: '3',
    provider: 'klipy',
  });

  const range = { range: 'bytes=0-' };
  // Sent without any sign-in, because the signed path alone gives access to the file.
  const loaded = await fetch(backend.address + page.results[0].send.path, { headers: range });
  expect(loaded.headers.get('content-type')).toBe('video/mp4');
  expect(await loaded.text()).toBe('moving mango');

  const [search, download] = requests;
  expect(search?.url).toContain('q=mango&page=2');
  expect(download?.headers).toMatchObject(range);
  // Covers the address and the headers of everything the provider received, for the search as well
  // as the download.
  const heard = JSON.stringify(requests.map(({ url, headers }) => [url, headers]));
  expect(heard).not.toMatch(new RegExp(`${asha.id}|authorization|apikey`));
});

test('only files of the providers are served, for one to two days, to everybody who has the path', async () => {
  const open = async (address: string) => (await fetch(backend.address + address)).status;
  // The first three have an accepted host and get a path. The others fail on a lookalike host, a
  // port, a user name, the protocol or not being an address, and get an empty string.
  const urls = [
    'https://media4.giphy.com/a.webp',
    'https://static.klipy.com/page',
    'https://static.klipy.com/moved',
    'https://static.klipy.com.evil.example/a.gif',
    'https://static.klipy.com:444/a.gif',
    'https://me@static.klipy.com/a.gif',
    'http://static.klipy.com/a.gif',
    'file:///etc/passwd',
    7,
  ];
  answers.set('/media4.giphy.com/a.webp', { type: 'image/webp', body: 'a' });
  answers.set('/static.klipy.com/page', { type: 'text/html', body: '<script>' });
  answers.set('/static.klipy.com/moved', { body: '', location: '/media4.giphy.com/a.webp' });
  const { paths } = await ask(asha, { action: 'sign', urls });
  const [image = '', page = '', moved = '', ...refused] = paths;
  expect(refused).toEqual(refused.map(() => ''));
  // The page has a type that is not playable, and the redirect is not followed although it leads
  // to an accepted host.
  expect(await Promise.all([image, page, moved].map(open))).toEqual([200, 502, 502]);

  // This address would be accepted for signing, so only the signature, made for another file, can
  // cause the refusal.
  const other = btoa('https://media4.giphy.com/b.webp').replaceAll('=', '');
  expect(await open(image.replace(/m=[^&]*/, `m=${other}`))).toBe(403);
  // Day 99999 has not expired, so the check goes on to the signature, which is not base64.
  expect(await open('/functions/v1/gifs?m=%00&d=99999&s=%00')).toBe(403);
  // The second call reads the time that the first one set, so the days add up. A path signed on
  // day 100 carries day 101: it works one day later and fails two days later.
  const later = (days: number) =>
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + days * 86_400_000);
  onTestFinished(() => void vi.restoreAllMocks());
  later(1);
  expect(await open(image)).toBe(200);
  later(1);
  expect(await open(image)).toBe(403);
});

test('a search fails for people who are not signed in, without an API key, and when the provider fails', async () => {
  const search = { action: 'search', q: 'mango' };
  expect(await ask(backend.signedOut, search)).toEqual({ status: 401, error: 'Not signed in' });
  // The sign-in check has to come before any contact with the provider.
  expect(requests).toEqual([]);
  const log = vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => log.mockRestore());
  // No answer is registered, so the provider's 404 appears in the log, while the caller gets a
  // general message.
  expect(await ask(asha, search)).toEqual({ status: 502, error: 'GIF search failed' });
  expect(log.mock.lastCall?.join()).toMatch(/HTTP 404$/);
  expect(await ask(asha, { action: 'dance' })).toMatchObject({ status: 400 });

  const eager = await backend.signedIn('eager');
  await backend.database.asOwner((query) =>
    query(`insert into public.allowances values ($1, 'gif searches', 'infinity')`, [eager.id]),
  );
  // Compared with the count afterwards, to show that a person over the limit costs no request to
  // the provider.
  const asked = requests.length;
  expect(await ask(eager, search)).toMatchObject({ status: 429 });
  expect(requests).toHaveLength(asked);

  setKey('');
  // The provider's name is undefined here, so it is missing from the JSON.
  expect(await ask(asha, { action: 'status' })).toEqual({ configured: false });
  expect(await ask(asha, search)).toMatchObject({ status: 503 });
});

const [gifUrl, mp4Url] = ['https://media.tenor.com/a.gif', 'https://media.tenor.com/a.mp4'];

// Both providers describe the same GIF in their own form. Tenor's cursor is passed through, while
// GIPHY's is calculated: 0 + 24 is below the total of 50, so the next page starts at 24. GIPHY's
// sizes are strings and have to arrive as numbers.
test.each([
  [
    'TENOR_API_KEY=secret',
    '/tenor.googleapis.com/v2/featured',
    {
      results: [
        {
          id: 'a',
          content_description: 'Hello',
          media_formats: {
            tinygif: { url: gifUrl, dims: [200, 100], size: 9 },
            mp4: { url: mp4Url, dims: [400, 200], size: 9 },
          },
        },
      ],
      next: 'CAgQ',
    },
    'CAgQ',
  ],
  [
    'GIPHY_API_KEY=secret',
    '/api.giphy.com/v1/gifs/trending',
    {
      data: [
        {
          id: 'a',
          title: 'Hello',
          images: {
            fixed_width: { url: gifUrl, size: '9', width: '200', height: '100' },
            original: { mp4: mp4Url, mp4_size: '9', width: '400', height: '200' },
          },
        },
      ],
      pagination: { total_count: 50, count: 24 },
    },
    '24',
  ],
])('results of other providers have the same form (%s)', async (key, address, body, next) => {
  setKey(key);
  answers.set(address, { body });
  const page = await ask(asha, { action: 'trending', kind: 'gifs', limit: 24 });
  expect(page).toMatchObject({
    results: [
      {
        id: 'a',
        title: 'Hello',
        preview: { mimeType: 'image/gif', width: 200, height: 100 },
        send: { mimeType: 'video/mp4', width: 400, height: 200 },
      },
    ],
    next,
  });
});
