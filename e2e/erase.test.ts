import { expect, test } from 'vitest';
import { people } from '../test/person.ts';
import { erasesOneAfterTheOther, type Kept, usesChats } from './everyFeature.ts';
import { visitor } from './visitor.ts';

test("erasing an account that used every feature leaves nothing of it, and keeps the other account's data", async () => {
  const asha = await visitor('asha');
  const device = Object.assign(asha, {
    goesTo: (address: string) => asha.opensHalu(address),
    async picks(label: string, name: string, mimeType: string, buffer: Buffer) {
      const chooser = asha.page.waitForEvent('filechooser');
      await asha.sees(label);
      await asha.page.getByRole('button', { name: label, exact: true }).last().click();
      await (await chooser).setFiles({ name, mimeType, buffer });
    },
    pressesBack: () => asha.page.keyboard.press('Escape'),
    keeps: () => asha.page.evaluate(readStorage),
    hasLine: (isThere: boolean) => asha.page.context().setOffline(!isThere),
    async logsOut() {
      await asha.presses('Log out');
      await asha.page.getByRole('dialog').getByRole('button', { name: 'Log out' }).click();
    },
  });
  await erasesOneAfterTheOther(device, await people('asha', 'chitra', 'bela'), usesChats);

  expect(await asha.page.innerText('body')).not.toContain('couldn’t be erased');
  // The first account was erased offline. For the second, revoking the device also ended its
  // sign-in, so later requests were refused.
  await expect.poll(() => asha.errors.join()).toContain('403');
  expect(asha.errors.splice(0).filter((error) => !/ERR_INTERNET|40[13]/.test(error))).toEqual([]);
});

/** Everything that the browser stores for Halu. Runs in the page. */
async function readStorage(): Promise<Kept> {
  const answer = <T>(request: IDBRequest<T>) =>
    new Promise<T>((resolve) => request.addEventListener('success', () => resolve(request.result)));
  const kept: Kept = { ...localStorage, ...sessionStorage };
  // SQLite leaves an empty test file if a page is closed while it opens the database.
  for await (const name of (await navigator.storage.getDirectory()).keys())
    if (!name.startsWith('.opfs-sahpool-sync-check')) kept[name] = '';
  for (const name of await caches.keys()) kept[name] = '';
  for (const { name = '' } of await indexedDB.databases()) {
    const database = await answer(indexedDB.open(name));
    for (const table of database.objectStoreNames)
      for (const key of await answer(database.transaction(table).objectStore(table).getAllKeys()))
        kept[`${name}/${key}`] = '';
    database.close();
  }
  return kept;
}
