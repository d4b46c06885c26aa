import { expect, test } from 'vitest';
import { people } from '../test/person.ts';
import { PASSWORD } from './accountSteps.ts';
import { desktop, idOf, site, visitor } from './visitor.ts';

test('readable messages of a damaged database are kept, and erasing the device deletes both databases', async () => {
  const asha = await visitor('asha');
  const [bela] = await people('bela');
  await asha.signsUp();
  await asha.findsAndOpens(bela);
  // Each message is long enough to fill its own page of the database.
  await asha.writes(`This is kept ${'and kept '.repeat(500)}`);
  await asha.writes(`Only I can read this again ${'and again '.repeat(450)}`);
  await asha.sees('Only I can read this again');
  await bela.chats.load();
  const chat = bela.chats.conversations[0]?.id ?? '';
  // Wait until both messages are sent. Otherwise, they are sent after the repair, and Bela's answer
  // is then far above them, outside the screen.
  const content = expect.stringContaining('Only I can read this again');
  await bela.seesInList(chat, { lastMessage: { content } });
  // Signing out moves everything from SQLite's log into the database file.
  await asha.opensHalu('/settings');
  await asha.presses('Log out');
  await asha.page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click();
  await asha.sees('Create an account');
  const text = 'Only I can read this again';
  // Wait for that, because SQLite silently ignores a damaged end of its log.
  await expect
    .poll(() => asha.page.evaluate(filesWith, text))
    .toEqual([expect.stringMatching(/db$/)]);
  await asha.page.goto(new URL('/favicon.ico', asha.page.url()).href);
  await expect.poll(() => asha.page.evaluate(damagePageWith, text)).toBe(true);

  // Halu starts normally, and notices the damage only when it reads the message.
  await asha.opensHalu();
  await asha.fillsIn('Email', `${asha.username}@halu.test`);
  await asha.fillsIn('Password', PASSWORD);
  await asha.presses('Sign in');
  await asha.sees('Some chats can’t be read');
  await asha.presses('Restart');
  await asha.sees('The chats on this device were damaged');
  await asha.presses('Continue');
  await asha.opensChat(bela.name);
  await asha.sees('This is kept');
  await bela.sends(chat, 'Are you there?');
  await asha.sees('Are you there?');
  expect(await asha.page.evaluate(foldersOfDatabases)).toHaveLength(2);

  await asha.opensHalu('/settings');
  await asha.presses('Erase this device');
  await asha.presses('Erase');
  await asha.sees('Welcome back');
  await expect.poll(() => asha.page.evaluate(foldersOfDatabases)).toEqual([]);
  // Erasing revokes the device, so its later requests are refused.
  expect(asha.errors.splice(0).filter((error) => !/40[13]/.test(error))).toEqual([]);
});

test('with full storage, the chat list and an unsent message show an error until there is space again', async () => {
  const asha = await visitor('asha', desktop);
  const [bela] = await people('bela');
  await asha.signsUp();
  const chat = await bela.startsChat({ id: await idOf(asha, bela) });
  await bela.sends(chat, 'Hello');
  await asha.opensChat('bela');
  const devTools = await asha.page.context().newCDPSession(asha.page);
  const limitStorage = (quotaSize?: number) =>
    devTools.send('Storage.overrideQuotaForOrigin', { origin: new URL(site).origin, quotaSize });
  await limitStorage(1000);
  // Send many messages, because SQLite fills its existing files before it needs more space.
  for (let i = 0; i < 30; i++) await bela.sends(chat, `${i} ${'x'.repeat(4000)}`);
  const full = 'This device is full. Free up some space and try again.';
  await asha.sees(full);
  await asha.writes('y'.repeat(4900));
  await asha.page.getByText(full).nth(1).waitFor();

  await limitStorage();
  await bela.sends(chat, 'Are you there?');
  await asha.sees('Are you there?');
  await expect.poll(() => asha.page.getByText(full).count()).toBe(1);
  asha.errors.length = 0;
});

/**
 * SQLite's names of the files with this text. Each file starts with its name. Runs in the page, as
 * do the next functions.
 */
async function filesWith(text: string) {
  const names: string[] = [];
  for await (const folder of (await navigator.storage.getDirectory()).values()) {
    if (!(folder instanceof FileSystemDirectoryHandle)) continue;
    for await (const file of (await folder.getDirectoryHandle('.opaque')).values()) {
      if (!(file instanceof FileSystemFileHandle)) continue;
      const content = new TextDecoder('latin1').decode(await (await file.getFile()).arrayBuffer());
      if (content.includes(text)) names.push(content.slice(0, content.indexOf('\0')));
    }
  }
  return names;
}

async function damagePageWith(text: string) {
  // Sizes in bytes: what precedes the database in its file, and each page of the database.
  const [HEADER, PAGE] = [4096, 8192];
  for await (const folder of (await navigator.storage.getDirectory()).values()) {
    if (!(folder instanceof FileSystemDirectoryHandle)) continue;
    for await (const file of (await folder.getDirectoryHandle('.opaque')).values()) {
      if (!(file instanceof FileSystemFileHandle)) continue;
      const bytes = await (await file.getFile()).arrayBuffer();
      const at = new TextDecoder('latin1').decode(bytes).indexOf(text);
      if (at < 0) continue;
      const writer = await file.createWritable({ keepExistingData: true });
      const position = HEADER + Math.floor((at - HEADER) / PAGE) * PAGE;
      await writer.write({ type: 'write', position, data: new Uint8Array(PAGE).fill(0x55) });
      await writer.close();
      return true;
    }
  }
  return false;
}

async function foldersOfDatabases() {
  const names: string[] = [];
  for await (const name of (await navigator.storage.getDirectory()).keys())
    if (name.startsWith('.halu')) names.push(name);
  return names;
}
