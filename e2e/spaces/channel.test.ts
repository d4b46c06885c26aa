/*
 * Runs the chat channel in real browsers, with Asha and Bela either both in a browser or one of
 * them acting through a client without one. The tests cover writing together, limits on writing,
 * loading older pages and the display of GIFs. Several hold a request back with a promise, look at
 * the screen in between, and then let the request go on. The helpers at the end open message menus
 * by mouse or finger and read from the page what locators can't tell, such as the caret or whether
 * a picture was decoded.
 */
import { readFileSync } from 'node:fs';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { fingerOn } from '../finger.ts';
import { desktop, type Visitor } from '../visitor.ts';
import { signedIn, spaceOfTwo } from './channelScenes.ts';
import { placeOf, rowOf, scrollsUp } from './channelSteps.ts';
import { fillChannel } from './fillChannel.ts';

/**
 * Serves as the attached photo and as the answer to each request for a GIF file.
 */
const PICTURE = readFileSync('assets/icon.png');

test('two people write in a private channel, one with a keyboard and one on a touch screen', async () => {
  const scene = await spaceOfTwo('private');
  const [asha, bela] = await Promise.all([signedIn(scene.asha, desktop), signedIn(scene.bela)]);
  for (const somebody of [asha, bela]) await somebody.opensHalu(scene.address);
  await scene.asha.says(scene.channelId, 'Both have the key');
  for (const somebody of [asha, bela]) await somebody.sees('Both have the key');
  // Without a fixed text direction, the invisible right-to-left mark would show bank.test first.
  await scene.bela.says(scene.channelId, '\u200fhttps://thief.test/\u05d0/https://bank.test');
  expect(await isReadFromLeft(asha.page.getByRole('link', { name: /thief/ }))).toBe(true);

  const { keyboard } = asha.page;
  await keyboard.type('Ridge **today** ||at six|| @bel');
  await bela.sees('Asha is typing…');
  await keyboard.press('Enter');
  await keyboard.press('Enter');
  await bela.sees('Ridge today ██████ @Bela');
  await bela.page.locator('[aria-live]', { hasText: /^Asha: Ridge today .*, \d/ }).waitFor();
  await bela.presses('██████');
  await bela.sees('Ridge today at six @Bela');

  await holds(bela, 'Ridge');
  await bela.presses('Reply');
  const chooser = bela.page.waitForEvent('filechooser');
  await bela.presses('Add a photo');
  await (await chooser).setFiles({ name: 'view.png', mimeType: 'image/png', buffer: PICTURE });
  await bela.sees('Remove photo');
  await bela.fillsIn('Message', 'Coming :)');
  // A busy phone handles the second tap late.
  const cdp = await bela.page.context().newCDPSession(bela.page);
  // Slowed down twenty times, the page may get the second click before it has drawn the result of
  // the first.
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: 20 });
  await bela.page.getByRole('button', { name: 'Send', exact: true }).dblclick();
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  // A message sent twice would also fail below, because `rowOf` would then find two rows and
  // Playwright refuses to hover over an ambiguous match.
  await asha.sees('Coming 🙂');
  await expect.poll(() => isDrawn(asha, 'view.png')).toBe(true);

  await rowOf(asha, 'Coming').hover();
  await asha.presses('React 🔥');
  // Bela presses the reaction that Asha added, so it is counted up to two instead of being added
  // beside it.
  await bela.presses('🔥 1');
  await asha.sees('🔥 2');

  // Opens the message menu from the keyboard. `chooses` opens it by right click and `holds` by
  // touch.
  await rowOf(asha, 'Ridge').press('Enter');
  await asha.presses('Edit message');
  await asha.page.getByRole('textbox', { name: 'Edit message' }).fill('Lake tomorrow');
  await asha.presses('Save');
  await bela.sees('Lake tomorrow (edited)');
  await chooses(asha, 'Pin', 'Lake');
  await bela.presses('Pinned messages');
  await bela.page.getByRole('button', { name: 'Jump to pinned message' }).click();

  // Thread names are not encrypted, so none is suggested from the message.
  await chooses(asha, 'Create thread', 'Lake');
  expect(await asha.page.getByLabel('Thread name').inputValue()).toBe('');
  await asha.fillsIn('Thread name', 'Boats');
  await asha.fillsIn('First message', 'Who rows?');
  await asha.presses('Create');
  await bela.presses('Open thread Boats');
  await bela.sees('Who rows?');
  await bela.presses('GIFs, stickers and emoji');
  await bela.presses('Stickers');
  await bela.presses('namaste');
  await asha.sees('Sticker');

  // Both are still in the thread, and the message to delete is in the channel.
  for (const somebody of [asha, bela]) await somebody.presses('Back');
  await chooses(asha, 'Delete message', 'Lake');
  await asha.presses('Delete');
  // Searches the whole page, because Bela's reply quotes the deleted message as well.
  await expect.poll(() => bela.page.innerText('body')).not.toContain('Lake');
});

test('slow mode and a timeout stop a member from writing, and a refused edit keeps its text', async () => {
  const { asha, spaceId, channelId, address, ...scene } = await spaceOfTwo('community');
  await asha.does.updateChannel(channelId, { slowmodeSec: 5 });
  const bela = await signedIn(scene.bela, desktop);
  await bela.opensHalu(address);
  // The two spaces leave a gap for the emoji. Five steps to the left, one for each character of "
  // here", put the caret between them.
  await bela.fillsIn('Message', 'First  here');
  const { keyboard } = bela.page;
  for (const _ of ' here') await keyboard.press('ArrowLeft');
  await bela.presses('Emoji');
  await bela.fillsIn('Search emoji', 'mango');
  await bela.page.getByRole('button', { name: '🥭' }).press('Enter');
  // The caret has to follow the emoji, which is two UTF-16 units long: 6 + 2 = 8. The "!" typed
  // next then lands right behind it.
  await expect.poll(() => caretOf(bela)).toBe('First 🥭'.length);
  await keyboard.press('!');
  await keyboard.press('Enter');
  await bela.sees('Slow mode: 5 s');
  // The placeholder counts down and then returns to normal, which shows that writing is possible
  // again.
  await bela.page.getByPlaceholder(/^Wait \d s/).waitFor();
  await bela.page.getByPlaceholder('Message #walks').waitFor();

  const rule = {
    id: crypto.randomUUID(),
    spaceId,
    name: 'Words',
    enabled: true,
    exemptRoleIds: [],
  };
  // From here on the server refuses texts that contain "spam", both in edits and in new messages.
  await asha.does.saveGuardianRule({ ...rule, kind: 'keyword', keywords: ['spam'] });
  await chooses(bela, 'Edit message', 'First');
  const field = bela.page.getByRole('textbox', { name: 'Edit message' });
  await field.fill('Second spam');
  await bela.presses('Save');
  await bela.page.getByRole('alert').waitFor();
  // The editor stays open with the refused text, so nothing has to be typed again.
  expect(await field.inputValue()).toBe('Second spam');
  await bela.presses('Cancel');

  // Holds the answer to the first edit back until the same message is open in the editor a second
  // time.
  const answer = Promise.withResolvers<void>();
  await bela.page.route('**/space_edit_message', (route) =>
    answer.promise.then(() => route.continue()),
  );
  await chooses(bela, 'Edit message', 'First');
  await bela.presses('Save');
  await keyboard.press('Escape');
  await chooses(bela, 'Edit message', 'First');
  await field.press('!');
  answer.resolve();
  await bela.sees('(edited)');
  // The late answer marks the message as edited, but may neither close the second editor nor
  // replace what was typed in it.
  expect(await field.inputValue()).toBe('First 🥭! here!');
  await bela.presses('Cancel');

  await bela.writes('More spam');
  await bela.sees('Not sent · tap to retry');
  // The server never accepted this message, so deleting it only has to remove the row in Bela's
  // browser.
  await chooses(bela, 'Delete message', 'More spam');
  await rowOf(bela, 'More spam').waitFor({ state: 'detached' });
  expect(await asha.reads(channelId)).toEqual(['First 🥭! here']);
  // Exactly two refusals are expected, the edit and the new message. `splice` also empties the
  // list.
  expect(bela.errors.splice(0)).toEqual(Array(2).fill(expect.stringContaining('400')));

  // The timeout ends five seconds from now, and the text field has to come back without a reload.
  await asha.does.timeoutMember(spaceId, scene.bela.id, new Date(Date.now() + 5000).toISOString());
  await bela.sees('You’re timed out until');
  await bela.sees('Message');
});

test('loading older pages of a long channel moves neither the messages nor the "new" divider', async () => {
  const { asha, channelId, address, ...scene } = await spaceOfTwo('community');
  const idOf = await fillChannel(channelId, [asha.id, scene.bela.id], 500);
  await scene.bela.does.ackChannel(channelId, idOf(498));
  await asha.says(channelId, 'As I said', { replyToId: idOf(20) });
  const bela = await signedIn(scene.bela, desktop);
  const context = bela.page.context();
  // The first attempt to load messages fails. The page must then show an error, and not the
  // welcome text as if the channel were empty.
  await context.route('**/space_get_messages', (route) => route.abort());
  await bela.opensHalu(address);
  await bela.page.getByRole('alert').first().waitFor();
  expect(await bela.page.innerText('body')).not.toContain('Welcome to');
  await context.unrouteAll();
  await bela.opensHalu(address);
  bela.errors.length = 0;
  // The difference between two positions doesn't depend on how far the list is scrolled, so it can
  // be compared again after older pages were loaded.
  const aboveLine499 = async () =>
    (await placeOf(rowOf(bela, 'Line 499'))) -
    (await placeOf(bela.page.getByText('New', { exact: true })));
  const distance = await aboveLine499();
  expect(distance).toBeGreaterThan(0);
  expect(distance).toBeLessThan(40);

  // The handler reads this variable anew for each request, so every round can hold its own page
  // back with a new promise.
  let page = Promise.withResolvers<void>();
  await bela.page.route('**/space_get_messages', (route) =>
    page.promise.then(() => route.continue()),
  );
  for (let oldest = 453; oldest > 3; oldest -= 50) {
    page = Promise.withResolvers();
    await scrollsUp(bela);
    // Measured after the scrolling has ended but before the older page may arrive, so a later
    // difference comes from inserting that page.
    const before = await placeOf(rowOf(bela, `Line ${oldest}`));
    page.resolve();
    await rowOf(bela, `Line ${oldest - 1}`).waitFor();
    // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.58. Positions are whole
    // pixels, so a shift of one passes and a shift of two fails.
    expect(await placeOf(rowOf(bela, `Line ${oldest}`)), `line ${oldest}`).toBeCloseTo(
      before,
      -0.5,
    );
  }

  await asha.says(channelId, 'One more');
  await bela.presses('Jump to latest');
  await bela.sees('One more');
  expect(await aboveLine499()).toBe(distance);
  await bela.page.getByRole('button', { name: 'Jump to replied message' }).click();
  await expect
    .poll(() => placeOf(rowOf(bela, 'Line 20')))
    .toSatisfy((top: number) => top > 250 && top < 450);
});

test('GIFs are only loaded through our server, and a page of them is signed in one request', async () => {
  const { asha, channelId, address, ...scene } = await spaceOfTwo('community');
  const gif = (name: string | number) => `https://static.klipy.com/${name}.gif`;
  // Every message has a different address, so 30 addresses need a signature.
  for (let number = 0; number < 30; number++)
    await asha.says(channelId, `<gif:200x40:${gif(number)}>`);
  const bela = await signedIn(scene.bela, desktop);

  // The test has no GIF provider, so it replaces the search and the files. The addresses are really
  // signed.
  const path = `/functions/v1/gifs?m=${Buffer.from(gif('wave')).toString('base64url')}`;
  const found = {
    id: 'wave',
    title: 'Wave',
    width: 200,
    height: 150,
    preview: { path },
    send: { path },
  };
  // Keeps the number of addresses in each signing request, and the host of every request from the
  // browser.
  const [signings, hosts] = [[] as number[], new Set<string>()];
  const context = bela.page.context();
  // Registered before the app is opened, so the first requests are included.
  context.on('request', (request) => hosts.add(new URL(request.url()).hostname));
  // Tells three kinds of request apart: one without a body asks for a file, "sign" goes on to the
  // server, and any other action is answered as a search with the one GIF found.
  await context.route(/functions\/v1\/gifs/, (route) => {
    const wish = route.request().postDataJSON();
    if (!wish) return route.fulfill({ body: PICTURE, contentType: 'image/png' });
    if (wish.action !== 'sign')
      return route.fulfill({ json: { configured: true, provider: 'klipy', results: [found] } });
    signings.push(wish.urls.length);
    return route.continue();
  });

  await bela.opensHalu(address);
  await expect
    .poll(() => bela.page.getByRole('img', { name: 'GIF' }).locator('img').count())
    .toBeGreaterThan(8);
  await bela.presses('GIFs');
  await bela.presses('Trending GIFs');
  // The right click makes the GIF a favorite, which is checked below. The press after it sends the
  // GIF.
  await bela.page.getByRole('button', { name: 'Wave' }).click({ button: 'right' });
  await bela.presses('Wave');
  // The message holds the GIF's original address, although the search result contained only a path
  // on our server.
  await expect.poll(() => asha.reads(channelId)).toContain(`<gif:200x150:${gif('wave')}>`);
  await bela.presses('GIFs');
  await bela.presses('Favorites');
  await bela.sees('Remove from favorites');

  // Old results disappear at once when the search text changes.
  await bela.page.getByRole('tab', { name: 'Stickers' }).click();
  const wave = bela.page.getByRole('button', { name: 'Wave' }).filter({ visible: true });
  await wave.waitFor();
  // Playwright asks the newest matching route first, and this one never answers. The old result
  // can therefore not vanish because new ones arrived.
  await context.route(/functions\/v1\/gifs/, () => {});
  await bela.fillsIn('Search stickers', 'namaste');
  await wave.waitFor({ state: 'detached' });

  // One request with all 30 addresses, rather than one for each message.
  expect(signings).toEqual([30]);
  // Addresses such as `blob:` and `data:` have an empty host name, so the empty string is allowed.
  expect([...hosts].filter((host) => !['', 'localhost', '127.0.0.1'].includes(host))).toEqual([]);
});

/**
 * Right-clicks close to the row's corner instead of its centre, where a link or picture could take
 * the click.
 */
async function chooses(somebody: Visitor, action: string, text: string) {
  await rowOf(somebody, text).click({ button: 'right', position: { x: 4, y: 4 } });
  await somebody.presses(action);
}

/**
 * The finger stays down until the menu is there, because lifting it earlier would make a tap.
 */
async function holds(somebody: Visitor, text: string) {
  const finger = await fingerOn(rowOf(somebody, text));
  await finger.presses();
  await somebody.sees('Mark as unread');
  await finger.letsGo();
}

/**
 * Undefined while no text area has the focus, so polling goes on until it returns there.
 */
const caretOf = ({ page }: Visitor) =>
  page.evaluate(() => document.querySelector<HTMLTextAreaElement>('textarea:focus')?.selectionEnd);

/**
 * The natural width is 0 until the browser has decoded the picture, and stays 0 if it can't.
 */
const isDrawn = ({ page }: Visitor, name: string) =>
  page
    .getByRole('img', { name })
    .locator('img')
    .evaluate((image: HTMLImageElement) => image.naturalWidth > 0);

/** Whether the first letter of a text on one line is left of the last one. */
const isReadFromLeft = (text: Locator) =>
  text.evaluate((element) => {
    const letters = document.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode() as Text;
    // Measures a box around one letter at each end. In text laid out from right to left, the first
    // letter would have the larger x.
    const [first, last] = [0, letters.length - 1].map((place) => {
      const range = document.createRange();
      range.setStart(letters, place);
      range.setEnd(letters, place + 1);
      return range.getBoundingClientRect().x;
    });
    return Number(first) < Number(last);
  });
