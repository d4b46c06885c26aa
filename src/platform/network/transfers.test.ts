/*
 * Runs uploads and downloads against a real HTTP server on this computer. The server records what
 * it receives and refuses each upload, answers one path with 404, and otherwise sends half of a
 * response and holds back the rest until a test asks for it.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { cacheFolder } from '@/platform/storage/files';
import { download, upload } from './transfers';

const received: string[] = [];
/** Sends the second half of the response. Some tests never call it. */
let sendRest = () => {};

const server = createServer(async (request, response) => {
  if (request.method === 'PUT') {
    const body = Buffer.concat(await Array.fromAsync(request));
    // The type, the token and the body go into one string, so a single comparison covers all
    // three.
    received.push(`${request.headers['content-type']} ${request.headers['x-token']} ${body}`);
    response.writeHead(413).end('too large');
  } else if (request.url === '/gone') {
    response.writeHead(404).end();
  } else {
    // Ten bytes are announced and five sent, so the first progress report is 5 / 10 = 0.5.
    response.writeHead(200, { 'content-length': 10 }).write('first');
    sendRest = () => response.end('after');
  }
});
let address: string;

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which is read afterwards.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.close());

test("an upload sends the file unchanged and returns the server's refusal", async () => {
  const file = cacheFolder.file('sent.enc');
  await file.write('sealed');
  expect(await upload(address, file, { headers: { 'x-token': 'abc' } })).toEqual({
    status: 413,
    body: 'too large',
  });
  expect(received).toEqual(['application/octet-stream abc sealed']);
});

test('a download reports its progress', async () => {
  const file = cacheFolder.folder('inbox').file('received.enc');
  const steps: number[] = [];
  const onProgress = (fraction: number) => {
    steps.push(fraction);
    // The rest is requested after the first report, so the two halves can't arrive as one piece.
    if (fraction < 1) sendRest();
  };
  await download(address, file, { onProgress });
  expect(steps).toEqual([0.5, 1]);
  expect(new TextDecoder().decode(await file.read())).toBe('firstafter');
});

test('a refused or cancelled download leaves no file', async () => {
  const file = cacheFolder.file('missing.enc');
  await expect(download(`${address}/gone`, file)).rejects.toMatchObject({ status: 404 });
  const controller = new AbortController();
  // Cancels at the first report, when the response is still incomplete. The server never finishes
  // it, so the abort is what ends the download.
  const giveUp = { signal: controller.signal, onProgress: () => controller.abort() };
  await expect(download(address, file, giveUp)).rejects.toMatchObject({ name: 'AbortError' });
  expect(file.exists).toBe(false);
});
