/*
 * Checks the server as a whole: who gets an answer, how odd paths, bad tokens and huge bodies are
 * handled, and what survives a kill. The tests up to the one with large bodies share one backend
 * and its port, and bypass the usual client where it would tidy up a request. The last test starts
 * a server of its own in another process, kills it and opens the same folders again.
 */
import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { createClient } from '@supabase/supabase-js';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import { ownBackend } from '../test/backend.ts';
import { startOn } from './server.fixture.ts';
import { PUBLIC_KEY, Tokens } from './tokens.ts';

const MEGABYTE = 2 ** 20;
const newFolder = () => mkdtempSync(path.join(tmpdir(), 'halu-server-'));
const removeFolder = (folder: string) => rmSync(folder, { recursive: true });

/**
 * Filled before the backend starts. The echo function reads its whole body, so the test of large
 * bodies reaches a service that would have to hold them.
 */
const functionsFolder = newFolder();
afterAll(() => removeFolder(functionsFolder));
mkdirSync(path.join(functionsFolder, 'echo'));
writeFileSync(
  path.join(functionsFolder, 'echo/handler.ts'),
  'export const handle = async (request: Request) => new Response(await request.text());',
);
const backend = await ownBackend({ functionsFolder });
const port = Number(new URL(backend.address).port);

/** Sends paths and headers that a browser would not send, and returns the response. */
function ask(address: string, headers: Record<string, string> = {}) {
  return new Promise<{ status?: number; body: string }>((resolve, reject) => {
    const call = request({ host: '127.0.0.1', port, path: address, headers }, async (answer) =>
      resolve({ status: answer.statusCode, body: await text(answer) }),
    );
    call.on('error', reject).end();
  });
}

// The flag affects only contexts created afterwards, so `gc` has to come from a new context.
setFlagsFromString('--expose-gc');
const collectGarbage: () => void = runInNewContext('gc');

/**
 * Counts the memory behind Buffers and typed arrays in this process, which is where request bodies
 * would pile up. Collecting first keeps garbage out of the number.
 */
async function heldBytes() {
  collectGarbage();
  await sleep(20); // Buffers are freed in the background.
  return process.memoryUsage().arrayBuffers;
}

test('only pages and programs on this machine get a response', async () => {
  // "localhost.evil.example" would pass a check that compares only the beginning. The origin
  // "null" is a text that browsers send for sandboxed pages, so it must not count as a missing
  // origin.
  const callers: [headers: Record<string, string>, isAnswered: boolean][] = [
    [{}, true],
    [{ host: `two.localhost:${port}`, origin: `http://two.localhost:${port}` }, true],
    [{ host: 'evil.example' }, false],
    [{ host: 'localhost.evil.example' }, false],
    [{ origin: 'https://evil.example' }, false],
    [{ origin: 'http://localhost.evil.example' }, false],
    [{ origin: 'null' }, false],
  ];
  for (const [headers, isAnswered] of callers) {
    const { status } = await ask('/mailbox', headers);
    // The headers stand on both sides so that a failure shows which caller it concerns.
    expect([headers, status]).toEqual([headers, isAnswered ? 200 : 403]);
    // Upgrades go through a different handler of the server than ordinary requests, so the same
    // callers are tried again. A 403 instead of an upgrade arrives here as an "error" event.
    const socket = new WebSocket(
      `ws://127.0.0.1:${port}/realtime/v1/websocket?apikey=${PUBLIC_KEY}`,
      { headers },
    );
    const isOpened = await new Promise((resolve) => {
      socket.on('open', () => resolve(true));
      socket.on('error', () => resolve(false));
    });
    expect([headers, isOpened]).toEqual([headers, isAnswered]);
    socket.terminate();
  }
});

test('invalid paths are refused, and no path leads out of its service', async () => {
  // The first three cannot be decoded: a lone "%", a cut-off sequence and a byte that is not
  // UTF-8. The others decode well and must be turned down by the service that gets them;
  // "/../../etc/passwd" matches no named prefix and so ends at the web app.
  const addresses = {
    '/%': 400,
    '/rest/v1/%E0%A4%A': 400,
    '/storage/v1/object/public/%FF/x': 400,
    '/../../etc/passwd': 404,
    '/functions/v1/..%2f..%2fdev-backend': 404,
    '/functions/v1/%00': 404,
  };
  for (const [address, status] of Object.entries(addresses))
    expect([address, (await ask(address)).status]).toEqual([address, status]);
});

test('forged and expired tokens are refused', async () => {
  const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');
  const claims = { role: 'service_role' } as const;
  // Skips the claims in the middle, because "altered" puts other claims between this header and
  // signature.
  const [header, , signature] = backend.tokens.sign({ role: 'anon' }).split('.');
  // `exp` counts seconds, so this token ended one second ago. The others claim the same role but
  // lack a signature that fits: one is signed with another secret, one has none, and one borrows
  // that of an "anon" token.
  const tokens = {
    expired: backend.tokens.sign({ ...claims, exp: Date.now() / 1000 - 1 }),
    'of another machine': new Tokens(randomBytes(32)).sign(claims),
    unsigned: `${encode({ alg: 'none', typ: 'JWT' })}.${encode(claims)}.`,
    altered: `${header}.${encode(claims)}.${signature}`,
    random: 'x',
  };
  // The status differs by service, while the message is the same.
  const answers = {
    '/auth/v1/user': 403,
    '/rest/v1/profiles': 401,
    '/storage/v1/object/own/a': 400,
  };
  for (const [kind, token] of Object.entries(tokens))
    for (const [address, expected] of Object.entries(answers)) {
      const { status, body } = await ask(address, { authorization: `Bearer ${token}` });
      expect([kind, address, status]).toEqual([kind, address, expected]);
      expect(body).toMatch(kind === 'expired' ? 'JWT expired' : 'The access token is not valid.');
    }
});

test.for([
  ['auth/v1/signup', '413'],
  ['rest/v1/rpc/anything', '413'],
  ['functions/v1/echo', '413'],
  ['realtime/v1/api/broadcast', '413'],
  ['storage/v1/object/small/file', '400'],
  ['storage/v1/object/large/file', '200'],
  ['chats', '404'],
])(
  '100 MB sent to %s get a response, fill no memory and leave the connection usable',
  async ([address, status]) => {
    // Runs once for every address on the same backend, so the buckets may exist already. The limit
    // of 1000 bytes makes "small" refuse the body, and null lets "large" take it.
    await backend.database.asOwner((query) =>
      query(`insert into storage.buckets (id, name, file_size_limit)
      values ('small', 'small', 1000), ('large', 'large', null) on conflict do nothing`),
    );
    const before = await heldBytes();

    // A bare socket, because two requests must follow each other on one connection. Reading starts
    // before anything is sent, so an early refusal is not missed.
    const line = connect(port, '127.0.0.1');
    const answers = text(line);
    // Resolves when the part has been handed over. Awaiting this keeps unsent pieces from piling
    // up in this process, where `heldBytes` would count them.
    const send = (part: string | Uint8Array) => new Promise((resolve) => line.write(part, resolve));
    const token = backend.tokens.sign({ role: 'service_role' });
    const head = `host: localhost\r\nauthorization: Bearer ${token}\r\n`;
    await send(`POST /${address} HTTP/1.1\r\n${head}transfer-encoding: chunked\r\n\r\n`);
    // A chunk starts with its size in hexadecimal: 100000 is 1,048,576, which is one `MEGABYTE`.
    // The same piece is sent 100 times, so the test itself needs little of the 10 MB that it
    // tolerates.
    const piece = Buffer.concat([
      Buffer.from('100000\r\n'),
      new Uint8Array(MEGABYTE),
      Buffer.from('\r\n'),
    ]);
    for (let sent = 0; sent < 100; sent++) await send(piece);
    // On a busy machine, it takes a while until released memory is freed.
    await expect.poll(heldBytes).toBeLessThan(before + 10 * MEGABYTE);
    // Ends the body only now, so memory was measured while the request was still open. The second
    // request shows that the connection still works, and its "connection: close" ends the stream
    // that `answers` waits for.
    await send(`0\r\n\r\nGET /mailbox HTTP/1.1\r\n${head}connection: close\r\n\r\n`);

    const statuses = (await answers).matchAll(/HTTP\/1.1 (\d+)/g);
    expect([...statuses].map(([, found]) => found)).toEqual([status, '200']);
  },
);

test('rows and files that were confirmed are kept when the server is killed', async () => {
  const [postgresFolder, folder] = [newFolder(), newFolder()];
  // Such callbacks run in reverse order, so the folders are removed after both servers that use
  // them have ended.
  onTestFinished(() => [postgresFolder, folder].forEach(removeFolder));
  // A process of its own can be killed without ending the test. With `--eval`, the arguments begin
  // at index 1 of `argv`, hence the `slice(1)`.
  const program = spawn(
    process.execPath,
    [
      ...['--input-type=module', '--eval'],
      `import { startOn } from './server.fixture.ts';
      const { address, key } = await startOn(...process.argv.slice(1));
      console.log(JSON.stringify([address, key]))`,
      ...[postgresFolder, folder],
    ],
    { cwd: import.meta.dirname, stdio: ['ignore', 'pipe', 'inherit'] },
  );
  onTestFinished(() => void program.kill('SIGKILL'));
  // The first output is parsed as the complete line, so nothing else may be printed to stdout
  // before it.
  const [started] = await once(program.stdout, 'data');
  const [address, key] = JSON.parse(started);
  const client = createClient(address, key);

  const [ids, names]: [number[], string[]] = [[], []];
  const content = 'content '.repeat(20_000);
  async function writeRows(first: number) {
    // Goes on until the killed server causes an error. An id is noted after its confirmation, so a
    // row that was in progress is not demanded later.
    for (let id = first; ; id++) {
      if ((await client.from('notes').insert({ id })).error) return;
      ids.push(id);
    }
  }
  async function writeFiles(folderName: string) {
    for (let count = 0; ; count++) {
      const name = `${folderName}/${count}`;
      if ((await client.storage.from('notes').upload(name, content)).error) return;
      names.push(name);
    }
  }
  // The writers use separate ranges and folders, because a duplicate would look like the kill and
  // end a loop early.
  const writing = [writeRows(0), writeRows(1e6), writeFiles('a'), writeFiles('b')];
  await expect.poll(() => names.length, { timeout: 20_000 }).toBeGreaterThan(20);
  // The first line of this file is the process id of PostgreSQL, and `parseInt` stops at its end.
  // Both processes are killed, so neither can finish its work in order.
  const lockFile = readFileSync(path.join(postgresFolder, 'database/postmaster.pid'), 'utf8');
  program.kill('SIGKILL');
  process.kill(Number.parseInt(lockFile, 10), 'SIGKILL');
  await Promise.all(writing);

  const again = await startOn(postgresFolder, folder);
  onTestFinished(again.close);
  const reader = createClient(again.address, again.key);
  const { data } = await reader.from('notes').select('id').throwOnError();
  // More rows than `ids` are fine: a row can be stored although its confirmation got lost.
  expect(data.map(({ id }) => id)).toEqual(expect.arrayContaining(ids));
  for (const name of names) {
    const { data: file } = await reader.storage.from('notes').throwOnError().download(name);
    expect(await file?.text()).toBe(content);
  }
  // Uploads that the kill cut off must not leave partial files behind after the restart.
  expect(readdirSync(path.join(folder, 'files/incoming'))).toEqual([]);
});
