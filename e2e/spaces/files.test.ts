/*
 * Fills a space with more files than its first list covers, and checks that an older folder still
 * shows all of its own. The files are written straight to the database, and the browser then
 * scrolls through the folder to its last note.
 */
import { expect, test } from 'vitest';
import { onServer } from '../../test/sharedDatabase.ts';
import { signedIn, spaceOfTwo } from './channelScenes.ts';

test('a folder shows all its files, even those that are too old for the first list of the space', async () => {
  const { asha, bela, spaceId } = await spaceOfTwo('community');
  const { spaceFiles } = asha.account.phone.app;
  const { id: folderId } = await spaceFiles.createFolder(spaceId, null, 'Trip');
  const empty = await spaceFiles.createFolder(spaceId, null, 'Empty');
  // Each note is one second older than the one before, so "note 1" is the newest of its folder.
  const addNotes = (parentId: string | null, count: number, age: string) =>
    onServer((query) =>
      query(
        `insert into public.space_files (space_id, parent_id, uploader_id, is_folder, name, url, created_at)
         select $1, $2, $3, false, 'note ' || n, 'https://files.invalid/' || n, now() - $5::interval - n * interval '1 second'
         from generate_series(1, $4::integer) n`,
        [spaceId, parentId, asha.account.id, count, age],
      ),
    );
  // The 1,000 files outside the folder are all under 17 minutes old, while those inside are over a
  // day old.
  await addNotes(null, 1000, '0');
  await addNotes(folderId, 1200, '1 day');

  const browser = await signedIn(bela);
  // Holds the folder's list back, so that the page can be checked while it loads. It must not call
  // the folder empty yet.
  const answer = Promise.withResolvers<void>();
  await browser.page.route('**/space_list_folder', (route) =>
    answer.promise.then(() => route.continue()),
  );
  await browser.opensHalu(`/space/${spaceId}/files`);
  await browser.presses('Trip');
  await browser.page.getByRole('button', { name: 'Trip' }).waitFor();
  expect(await browser.page.innerText('body')).not.toContain('Nothing in this folder');
  answer.resolve();
  await browser.sees('note 1');
  // Each attempt scrolls from the last note shown at that time, until the oldest one appears.
  await expect
    .poll(async () => {
      await browser.page
        .getByLabel(/^note \d+$/)
        .last()
        .hover();
      await browser.page.mouse.wheel(0, 20_000);
      return browser.page.getByLabel('note 1200', { exact: true }).count();
    })
    .toBe(1);
  await browser.presses('Files');
  await browser.presses(empty.name);
  await browser.sees('Nothing in this folder');
});
