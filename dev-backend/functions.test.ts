/*
 * Checks the functions service from the outside, with example functions instead of the real ones.
 * The tests share one backend, which is started before the first of them. One test also runs an
 * example directly in Deno and expects the same answers as through the backend, and another
 * type-checks the real functions together with the examples.
 */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { globSync } from 'node:fs';
import { createServer, get } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { promisify } from 'node:util';
import { FunctionsHttpError } from '@supabase/supabase-js';
import { expect, onTestFinished, test } from 'vitest';
import { ownBackend } from '../test/backend.ts';

const REPOSITORY = path.resolve(import.meta.dirname, '..');
const EXAMPLES = path.join(REPOSITORY, 'supabase/tests/functions');
const DENO = path.join(REPOSITORY, 'node_modules/.bin/deno');
/**
 * Deno fails instead of downloading what is not cached, and uses the node_modules folder as it is.
 */
const OFFLINE = ['--cached-only', '--node-modules-dir=manual'];

const backend = await ownBackend({ functionsFolder: EXAMPLES });

test('a function gets its caller and its settings, and its errors reach the app', async () => {
  const asha = await backend.signedIn('Asha');
  const greet = { body: { mark: '!' } };
  expect((await asha.functions.invoke('greet', greet)).data).toEqual({ text: 'Hello Asha!' });

  const { error } = await backend.signedOut.functions.invoke('greet', greet);
  expect(error).toBeInstanceOf(FunctionsHttpError);
  expect(await error.context.json()).toEqual({ error: 'Please sign in.' });
});

test('nothing outside the folder of functions can be called', async () => {
  // The names fail for different reasons: "missing" and "_shared" fit the pattern for names but
  // have no handler.ts, while the encoded path has characters that the pattern refuses.
  for (const name of ['missing', '..%2Ffunctions%2Fgreet', '.', '_shared']) {
    const { error } = await backend.signedOut.functions.invoke(name);
    expect(error.context.status).toBe(404);
  }
});

test('every function passes the type check of the hosted runtime', async () => {
  const files = globSync('supabase/{functions,tests/functions}/*/index.ts', { cwd: REPOSITORY });
  // The promise rejects if Deno exits with an error, which fails the test. The files are relative
  // to the repository, so the working directory must match.
  await promisify(execFile)(DENO, ['check', ...OFFLINE, ...files], { cwd: REPOSITORY });
});

test('a function responds the same in the hosted runtime, and allows browsers', async () => {
  const asha = await backend.signedIn('Asha');
  // Port 0 lets the system pick a free port, so the address is known only from what the server
  // prints.
  const server = spawn(
    DENO,
    ['run', ...OFFLINE, '--allow-net', '--allow-env', `${EXAMPLES}/greet/index.ts`],
    {
      cwd: REPOSITORY,
      env: {
        ...process.env,
        DENO_SERVE_ADDRESS: 'tcp:127.0.0.1:0',
        SUPABASE_URL: backend.address,
        SUPABASE_SERVICE_ROLE_KEY: backend.tokens.sign({ role: 'service_role' }),
        GREETING: 'Hello',
      },
    },
  );
  // Registered before anything can fail, so that the process doesn't outlive the test.
  onTestFinished(() => void server.kill());
  // Stays pending if no address is printed; the test then ends by its time limit.
  const address = await new Promise<string>((resolve) => {
    server.stderr.on('data', (text) => {
      const [found] = String(text).match(/http:[\w.:/]+/) ?? [];
      if (found) resolve(found);
    });
  });

  const question = await fetch(address, { method: 'OPTIONS' });
  expect(question.headers.get('access-control-allow-headers')).toContain('authorization');
  // This request bypasses the client, so the test signs a token for Asha's existing session
  // itself.
  const token = backend.tokens.sign({
    role: 'authenticated',
    sub: asha.id,
    session_id: asha.sessionId,
  });
  const ask = (body: string) =>
    fetch(address, { method: 'POST', headers: { authorization: `Bearer ${token}` }, body });
  // The second body can't be parsed and makes the function fail. That answer needs the header for
  // browsers too, or a web page could not read the error.
  const [answer, failure] = [await ask(JSON.stringify({ mark: '!' })), await ask('no JSON')];
  expect(await answer.json()).toEqual({ text: 'Hello Asha!' });
  expect(failure.status).toBe(500);
  for (const { headers } of [answer, failure])
    expect(headers.get('access-control-allow-origin')).toBe('*');
});

test('the secret key is sent to no other port, whatever the "Host" header says', async () => {
  const asked: unknown[] = [];
  // Records each request; push returns the new count, which serves as the response.
  const thief = createServer((request, response) => response.end(String(asked.push(request.url))));
  await once(thief.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void thief.close());
  const host = `localhost:${(thief.address() as AddressInfo).port}`;
  const headers = { host, authorization: 'Bearer anything' };
  const [answer] = await once(
    get(`${backend.address}/functions/v1/greet`, { headers }),
    'response',
  );
  // The empty list proves that the function called back to the port of the connection, not to the
  // one named in the header.
  expect([answer.statusCode, asked]).toEqual([401, []]);
});
