import { expect, test } from 'vitest';
import { remembers } from '../test/history.ts';
import { people } from '../test/person.ts';
import { holdBeforeCamera, photoOfCode, textInCode } from './camera.ts';
import { desktop, idOf, phone, type Visitor, visitor } from './visitor.ts';

async function opensSetting(who: Visitor, row: string) {
  await who.presses('Settings');
  await who.presses(row);
}

async function finds(who: Visitor, words: string, text: string) {
  await who.fillsIn('Search chats and messages', words);
  await who.sees(text);
}

/** Removes the errors of requests that the test aborted. */
const forgetsLostLine = ({ errors }: Visitor) =>
  errors.splice(0, errors.length, ...errors.filter((error) => !error.includes('net::ERR_')));

test('a new device signs in by QR code, gets the recent messages, and can be logged out remotely', async () => {
  const [asha, laptop, [bela]] = await Promise.all([
    visitor('asha'),
    // No animations, because the QR code must have its full size when it is photographed.
    visitor('laptop', { ...desktop, colorScheme: 'dark', reducedMotion: 'reduce' }),
    people('bela'),
  ]);
  await asha.signsUp();
  const chat = await bela.startsChat({ id: await idOf(asha, bela) });
  await bela.messages.edit(
    await bela.sends(chat, 'The key is in the celar'),
    'The key is in the cellar',
  );
  await asha.opensChat('bela');
  await asha.chooses('Star', 'in the cellar');
  await asha.presses('Back');

  await laptop.presses('Link with QR');
  await laptop.sees('New code in 11');
  await holdBeforeCamera(asha, await photoOfCode(laptop));
  await opensSetting(asha, 'Devices & transfer');
  await asha.presses('Send chats to a new phone');
  await asha.sees('That code links a new device.');
  await asha.presses('Back');
  await asha.presses('Link a device');
  await asha.sees('Link Chrome?');
  await asha.presses('Link device');
  await asha.sees('Device linked');

  await laptop.opensChat('bela');
  await laptop.chooses('Edit history', 'in the cellar');
  await laptop.sees('in the celar');
  await laptop.opensHalu('/starred');
  await laptop.sees('in the cellar');
  await laptop.opensHalu();
  await laptop.sees('in the cellar');
  await bela.sends(chat, 'For both of you');
  await laptop.sees('For both of you');
  await finds(laptop, 'cellar', 'The key is in');

  await asha.presses('Done');
  await asha.presses('Back');
  await asha.presses('Linked devices');
  await asha.sees('(this device)');
  await asha.presses('Log out all other devices');
  await asha.presses('Log out others');
  await laptop.sees('Your chats are still here');
  await asha.page
    .getByLabel(/^Log out Chrome/)
    .nth(1)
    .waitFor({ state: 'detached' });
  // The button stays, because there may be sign-ins without a device, which the list doesn't show.
  await asha.sees('Log out all other devices');
  // Ignore refused requests, from which the laptop learned that it was logged out.
  laptop.errors.splice(
    0,
    laptop.errors.length,
    ...laptop.errors.filter((error) => !/40[13]/.test(error)),
  );
});

test('moving all messages to another device continues after a reload and a lost connection', async () => {
  const [[asha, bela], old, fresh] = await Promise.all([
    people('asha', 'bela'),
    visitor('old'),
    visitor('fresh'),
  ]);
  await remembers(asha, await asha.startsChat(bela), 5000);
  await Promise.all(
    [old, fresh].map(async (who) => {
      await who.signsIn(asha);
      await opensSetting(who, 'Devices & transfer');
      await who.presses('Receive chats');
    }),
  );

  // The old phone first gets its messages by a transfer, too.
  const [, transferId = '', secret = '', publicKey = ''] = String(
    await textInCode(old, await photoOfCode(old)),
  ).split(':');
  await asha.phone.app.approveTransferAndSend({ kind: 'transfer', transferId, secret, publicKey });
  await old.presses('Go to chats');

  const photo = await photoOfCode(fresh);
  const asked: string[] = [];
  let isLineLost = true;
  await fresh.page.goto('about:blank');
  await holdBeforeCamera(old, photo);
  await opensSetting(old, 'Devices & transfer');
  await old.presses('Send chats to a new phone');
  await old.presses('Send chats');
  await old.sees('Chats sent');

  await fresh.page.context().route('**/device_transfer_chunks?*', (route) => {
    const from = String(new URL(route.request().url()).searchParams.get('idx'));
    if (isLineLost && from !== 'gte.0') return route.abort();
    asked.push(from);
    return route.continue();
  });
  await fresh.opensHalu('/devices/receive-transfer');
  await fresh.sees('Parts received: 8 of');
  // The app retries for some seconds before it shows this.
  await fresh.page.getByText('No connection.').waitFor({ timeout: 60_000 });
  isLineLost = false;
  await fresh.presses('Retry');
  await fresh.presses('Go to chats');
  expect(asked).toEqual(['gte.0', 'gte.8']);
  await finds(fresh, '1234', 'old 1234');
  forgetsLostLine(fresh);
});

test.for([
  ['Halu cloud', 'Passphrase'],
  ['My Google Drive', 'Recovery key'],
] as const)('a backup in %s is restored on another device by its %s', async ([place, method]) => {
  const [[asha, bela], old, fresh] = await Promise.all([
    people('asha', 'bela'),
    visitor('old'),
    visitor('fresh', { ...phone, colorScheme: 'dark' }),
  ]);
  const choosesPlace = async (who: Visitor) => {
    await opensSetting(who, 'Chat backup');
    if (place === 'Halu cloud') return;
    await who.sees('Backup is off');
    const opening = who.page.waitForEvent('popup');
    await who.presses(place);
    const google = await opening;
    await google.getByLabel('Another address').fill(asha.email);
    await google.getByRole('button', { name: 'Continue' }).click();
    await who.sees('Disconnect Google Drive');
  };
  await old.signsIn(asha);
  await old.sees('No chats yet');
  await bela.sends(await bela.startsChat(asha), 'The key is in the cellar');
  await old.sees('in the cellar');

  await choosesPlace(old);
  await old.presses('Set up backup');
  if (method === 'Passphrase') await old.presses('Passphrase');
  await old.presses('Continue');
  if (method === 'Passphrase') {
    for (const field of ['Passphrase', 'Repeat passphrase'])
      await old.fillsIn(field, 'six words that nobody would guess');
    await old.presses('Continue');
  }
  const key = await old.page.getByText(/^\w{4}-\w{4}-/).innerText();
  await old.presses("I've saved my recovery key somewhere safe");
  await old.presses('Turn on backup');
  await old.page.getByText('Your chats are backed up').waitFor({ timeout: 60_000 });
  await old.presses('Got it');
  await old.sees('Last backup:');

  await fresh.signsIn(asha);
  // A backup in the Halu cloud is offered automatically after signing in.
  if (place !== 'Halu cloud') {
    await choosesPlace(fresh);
    await fresh.presses('Restore from backup');
  }
  const [field, wrong, refusal, right] =
    method === 'Passphrase'
      ? ['Backup passphrase', 'six words', 'Wrong passphrase.', 'six words that nobody would guess']
      : ['Your recovery key', key.slice(1), 'you entered 63.', key.toLowerCase()];
  if (method === 'Passphrase') await fresh.presses('Passphrase');
  for (const [secret, outcome] of [
    [wrong, refusal],
    [right, 'Chats restored'],
  ] as const) {
    await fresh.fillsIn(field, secret);
    await fresh.presses('Restore');
    await fresh.page.getByText(outcome).waitFor({ timeout: 60_000 });
  }
  await fresh.presses('Open chats');
  await fresh.opensChat('bela');
  await fresh.page.getByRole('article').filter({ hasText: 'in the cellar' }).waitFor();

  await fresh.opensHalu('/backup');
  await fresh.presses('Back up now');
  await fresh.sees('Last backup:');
  await old.opensHalu('/backup');
  await old.sees('Daily backups are paused');
  await old.opensHalu();
  await old.presses('Settings');
  await old.sees('Waiting for your decision');
  await old.presses('Chat backup');
  await old.presses('Back up now');
  await old.sees('Replace this backup?');
  await old.presses('Replace');
  await old.sees('Last backup:');
  await old.page.getByText('Daily backups are paused').waitFor({ state: 'detached' });
});
