/*
 * Sends an HTML file labelled as a PNG through a private channel, then opens the blob address that
 * the app made for it and expects a download instead of a page.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { signedIn, spaceOfTwo } from './channelScenes.ts';

test('an encrypted web page that pretends to be an image is downloaded, and never opens as a page of the app', async () => {
  const { asha, bela, channelId, address } = await spaceOfTwo('private');
  const file = path.join(asha.account.phone.folder, 'page');
  writeFileSync(file, '<!doctype html><html><body><h1>Sign in again</h1></body></html>');
  // The type is false on purpose: the file contains HTML.
  const page = { id: 'a', name: 'page.html', mime: 'image/png', url: pathToFileURL(file).href };
  await asha.says(channelId, 'Look', { attachments: [page] });

  const browser = await signedIn(bela);
  // Starts waiting before the channel is opened, because the picture is requested while the
  // messages are drawn.
  const opened = browser.page
    .context()
    .waitForEvent(
      'request',
      (request) => request.resourceType() === 'image' && request.url().startsWith('blob:'),
    );
  await browser.opensHalu(address);
  const blobAddress = (await opened).url();
  // The browser's "Open image in new tab" does the same.
  const download = browser.page.waitForEvent('download');
  await browser.page.evaluate((url) => void location.assign(url), blobAddress);
  await download;
  // The heading from the file would be visible here if the browser had opened it as a page.
  expect(await browser.page.getByText('Sign in again').count()).toBe(0);
});
