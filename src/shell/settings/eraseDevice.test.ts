/*
 * Checks on simulated devices that erasing leaves nothing of the account behind, keeps the data of
 * others, and logs out even when a deletion fails. `leavesTraces` fills each kind of storage and
 * returns texts to look for, and `found` then searches the whole device for them. Searching raw
 * names and contents also catches data that no feature registered for deletion.
 */
import { globSync, readFileSync, statSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { Device } from '../../../test/device.ts';
import { offline, online } from '../../../test/network.ts';
import { type Person, people, person } from '../../../test/person.ts';

import { allowWarnings } from '../../../test/warnings.ts';

// Erasing first stops the encrypted sessions. Messages that are still being read then log this
// warning.
beforeEach(() => allowWarnings(/Secure sessions are not ready/));

test.for([
  ['with', online],
  ['without', offline],
] as const)(
  'erasing %s a connection removes all data of the account, and none of another one',
  async (row) => {
    // The first element of the row only fills the `%s` in the test's name.
    const [, network] = row;
    const [asha, bela] = await people('asha', 'bela');
    const { phone, id } = asha;
    const [tablet, chitra] = await Promise.all([asha.addsDevice(), person('chitra')]);

    // Chitra has used this phone too.
    await asha.account.logout();
    await asha.account.login(chitra.email, chitra.password);
    // These traces belong to the second account, which is logged in at this point, although the
    // call goes through the first person's phone.
    const hers = await leavesTraces(asha, bela, 'Chitra’s secret');
    await asha.account.logout();
    await asha.account.login(asha.email, asha.password);
    asha.startsApp();
    // Read before erasing, because the session that holds it is gone afterwards.
    const { deviceId } = asha.account;
    const traces = await leavesTraces(asha, bela, 'Asha’s secret');
    // Proves that the search can see every trace. Without this, the empty result after erasing
    // could just mean that `found` missed them.
    expect(found(phone, [...hers, ...traces])).toEqual([...hers, ...traces]);

    phone.setNetwork(network);
    await phone.app.eraseDevice();

    expect(asha.account.isAuthenticated).toBe(false);
    expect(found(phone, [...traces, id, String(deviceId), asha.username])).toEqual([]);
    expect(found(phone, hers)).toEqual(hers);
    // Asks from the tablet, because the phone is logged out by now and, in the second case,
    // offline.
    const devices = await tablet.app.authRepository.listDevices();
    const isRevoked = devices.find((device) => device.id === deviceId)?.revokedAt !== null;
    expect(isRevoked).toBe(network === online);
  },
);

test('messages are deleted before the request to the server, which may never respond', async () => {
  const [asha, bela] = await people('asha', 'bela');
  const traces = await leavesTraces(asha, bela, 'Asha’s secret');
  const { phone } = asha;
  let isAsking = false;
  // A promise that never settles stands for a silent server. The flag shows that the deletions
  // before the request are over.
  phone.app.authRepository.revokeDevice = () => {
    isAsking = true;
    return new Promise(() => {});
  };
  void phone.app.eraseDevice();
  await expect.poll(() => isAsking).toBe(true);
  // Stops the app while it still waits, so the second round of deletions can't be what removed the
  // traces.
  phone.kill();
  expect(found(phone, traces)).toEqual([]);
});

test("if something can't be erased, the person is still logged out, and the error is reported", async () => {
  const asha = await person('asha');
  // The first round of deletions ignores this error. The second round hits it again and passes it
  // on.
  asha.phone.app.secureStorage.remove = () => Promise.reject(new Error('Keystore is busy'));
  await expect(asha.phone.app.eraseDevice()).rejects.toThrow('Keystore is busy');
  expect(asha.account.isAuthenticated).toBe(false);
});

/** Stores something in each kind of storage. Returns texts that the stored data contains. */
async function leavesTraces(somebody: Person, other: Person, text: string): Promise<string[]> {
  const { app, values } = somebody.phone;
  const chat = await somebody.startsChat(other);
  await somebody.chats.load();
  await somebody.opens(chat);
  await somebody.sends(chat, text);
  app.useChatPrefsStore.getState().setFavorite(chat, true);
  app.useScreenProtectionStore.getState().set(chat, true);
  values.set('picked file', JSON.stringify({ uri: 'photo' }));
  const sticker = await app.stickerService.createFromPhoto();

  // Stores data as any feature could, without registering it for deletion.
  const { id } = somebody;
  // The account's id is in the key, the folder name or the file name, which is all that erasing
  // has to go by.
  await app.secureStorage.set(`halu.some.${id}`, `secret: ${text}`);
  await app.keyValueStore.setItem(`halu-some:${id}`, `value: ${text}`);
  await app.documentFolder.folder('some').folder(id).file('a').write(`document: ${text}`);
  await app.cacheFolder.folder('some').file(`${id}.bin`).write(`cached: ${text}`);
  const kinds = ['secret', 'value', 'document', 'cached'];
  return [text, chat, String(sticker?.id), ...kinds.map((kind) => `${kind}: ${text}`)];
}

/** Returns those of the texts that are in any name or content on the device. */
function found({ folder, values, secrets }: Device, texts: string[]): string[] {
  // Names count as well as contents, so an empty folder named after the account would also be
  // found. Folders contribute only their name.
  const files = globSync('**', { cwd: folder }).flatMap((name) => {
    const file = path.join(folder, name);
    return statSync(file).isFile() ? [name, readFileSync(file, 'utf8')] : [name];
  });
  // Joining turns each stored pair into "key,value", so keys are searched too.
  const all = [...files, ...values, ...secrets].join('\n');
  return texts.filter((text) => all.includes(text));
}
