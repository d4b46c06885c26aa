import { test } from 'vitest';
import { people } from '../test/person.ts';
import { visitor } from './visitor.ts';

test('Halu runs in only one tab, and another one takes over on request or when that tab is closed', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const first = asha.page;
  const second = await first.context().newPage();
  await second.goto(first.url());

  asha.page = second;
  await asha.sees('Halu is open in another tab');
  await asha.presses('Use Halu here');
  await asha.sees('No chats yet');

  asha.page = first;
  await asha.sees('Halu is open in another tab');
  await second.close();
  await asha.sees('No chats yet');
});

test('after a quick reload, Halu waits until the previous page has closed the database', async () => {
  const asha = await visitor('asha');
  const [bela] = await people('bela');
  await asha.signsUp();
  await asha.findsAndOpens(bela);
  await asha.writes('Only I can read this again');
  // Messages are shown only after they have been stored.
  await asha.sees('Only I can read this again');
  const icon = new URL('/favicon.ico', asha.page.url()).href;
  await asha.page.goto(icon);
  const earlier = await asha.page.context().newPage();
  await earlier.goto(icon);
  await earlier.evaluate(startWorker, HOLD_DATABASE);

  await asha.opensHalu();
  await asha.sees('Chats');
  await new Promise((resolve) => setTimeout(resolve, 500));
  await earlier.close();
  await asha.sees('You: Only I can read this again');
});

/**
 * Script that keeps the database files open. It runs in a worker, because only workers can do that.
 */
const HOLD_DATABASE = `(async () => {
  // The page before this one needs a moment to let go of them.
  const hold = (file) => file.createSyncAccessHandle().catch(() =>
    new Promise((resolve) => setTimeout(resolve, 50)).then(() => hold(file)));
  const root = await navigator.storage.getDirectory();
  for await (const database of root.values())
    for await (const file of (await database.getDirectoryHandle('.opaque')).values())
      await hold(file);
  postMessage('holds it');
})()`;

const startWorker = (script: string) =>
  new Promise<void>((resolve) => {
    const worker = new Worker(URL.createObjectURL(new Blob([script])));
    worker.onmessage = () => resolve();
  });
