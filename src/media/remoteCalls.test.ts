/*
 * Checks the text that `functionError` gives for a failed call, and what `readUriBytes` returns or
 * throws. `fetch` is replaced by a queue of prepared answers, so the second test needs no network.
 */
import { FunctionsHttpError } from '@supabase/supabase-js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { documentFolder } from '@/platform/storage/files';
import { functionError } from './functionError';
import { readUriBytes } from './readUriBytes';

// An empty error text, an error with a code, a body that is not JSON and a missing error all give
// the fallback.
test.each([
  [new FunctionsHttpError(Response.json({ error: 'Too many links' })), 'Too many links'],
  [new FunctionsHttpError(Response.json({ error: '' })), 'Try again'],
  [new FunctionsHttpError(Response.json({ error: 'timeout', code: '57014' })), 'Try again'],
  [new FunctionsHttpError(new Response('<html>')), 'Try again'],
  [new Error('Not signed in'), 'Not signed in'],
  [undefined, 'Try again'],
])('a failed function has a readable reason (%#)', async (error, text) => {
  expect(await functionError(error, 'Try again')).toBe(text);
});

test('bytes are read from a file or a web address, but not from an error page', async () => {
  const file = documentFolder.file('sticker.webp');
  await file.write(new Uint8Array([1, 2, 3]));
  expect(await readUriBytes(file.uri)).toEqual(new Uint8Array([1, 2, 3]));

  // Each `fetch` takes the next answer, so the order of the two reads matters.
  const answers = [new Response(new Uint8Array([4])), new Response('Gone', { status: 404 })];
  vi.stubGlobal('fetch', async () => answers.shift());
  // Runs even if an expectation fails, so the stub can't reach later tests.
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(await readUriBytes('https://halu.example/a')).toEqual(new Uint8Array([4]));
  await expect(readUriBytes('https://halu.example/a')).rejects.toThrow('HTTP 404');
});
