/*
 * Drives Halu in browser pages, while a second person acts either in another page or directly
 * through the app's code, using `people`. Each test first makes its own account or opens the demo,
 * so none builds on the chats of another. Where a chat is opened by its URL, it must be started
 * first, because the URL contains its id. Functions given to `evaluate`, such as hasCoveredWords
 * and readDatabase, are sent to the page as source text, so they can't use imports or constants of
 * this module.
 */
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { people } from '../test/person.ts';
import { fingerOn } from './finger.ts';
import { desktop, idOf, visitor } from './visitor.ts';

test('a message that is still being sent during a reload arrives', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela] = await people('bela');
  const chat = await bela.startsChat({ id: await idOf(asha, bela) });
  await bela.opens(chat);
  await asha.opensHalu(`/chat/${chat}`);
  // Holds the request back until the test resolves this, so that the reload surely happens while
  // the message is being sent.
  const left = Promise.withResolvers<void>();
  // The route outlives the reload, so a repeated request waits here too. Continuing a request
  // whose page was reloaded can fail, and the catch keeps that from failing the test.
  await asha.page.route(/send_message/, (route) =>
    left.promise.then(() => route.continue()).catch(() => {}),
  );
  // Listen before writing, because the request may start at once. Awaiting it here would block
  // forever, as nothing is written yet.
  const sending = asha.page.waitForRequest(/send_message/);
  await asha.writes('On my way');
  await sending;
  await asha.page.reload();
  left.resolve();
  // The text alone would also match a message that is still waiting. The state after it shows that
  // the message was sent.
  await asha.page.getByRole('article', { name: /On my way.*(Delivered|Read)/ }).waitFor();
  await bela.sees(chat, 'On my way');
});

test('a screen reader announces each new message, even if its text is the same as before', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela] = await people('bela');
  const chat = await bela.startsChat({ id: await idOf(asha, bela) });
  await asha.opensHalu(`/chat/${chat}`);
  await asha.sees('Message');
  const said = asha.page.locator('[aria-live=polite] > *', { hasText: 'On my way' });
  await bela.sends(chat, 'On my way');
  // A handle stays bound to this one element, while the locator `said` searches again each time it
  // is used.
  const first = await said.elementHandle();
  await bela.sends(chat, 'On my way');
  // If the page reused the element for the second message, its text wouldn't change and nothing
  // would be announced. The old element must therefore leave the page, and the next line waits for
  // its successor.
  await expect.poll(() => first?.evaluate(({ isConnected }) => isConnected)).toBe(false);
  await said.waitFor();
});

test("a message's time never covers its text, in left-to-right and right-to-left scripts", async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela] = await people('bela');
  const chat = await bela.startsChat({ id: await idOf(asha, bela) });
  await asha.opensHalu(`/chat/${chat}`);
  // These texts begin or end in different directions, and one has two lines. None may be contained
  // in another, because `evaluate` fails if the filter finds two bubbles.
  for (const text of ['See you', 'OK سلام دوست', 'شکریہ', 'سلام\nBela سلام', 'کل OK']) {
    await bela.sends(chat, text);
    const bubble = asha.page.getByRole('article').filter({ hasText: text });
    expect(await bubble.evaluate(hasCoveredWords), text).toBe(false);
  }
});

test('a chat that is opened by its URL shows where the unread messages start', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela] = await people('bela');
  const chat = await bela.startsChat({ id: await idOf(asha, bela) });
  // Without an open page, nothing can mark the following messages as read.
  await asha.page.close();
  for (const text of ['one', 'two', 'three']) await bela.sends(chat, text);
  await asha.opensHalu(`/chat/${chat}`);
  await asha.sees('3 unread messages');
});

test("the reply bar doesn't cover the newest message, and new messages don't move a scrolled chat", async () => {
  const [asha, bela] = await people('asha', 'bela');
  const reader = await visitor('reader');
  // The reader uses Asha's account, so what `asha` sends below arrives here as her own message
  // from another device.
  await reader.signsIn(asha);
  const chat = await bela.startsChat(asha);
  for (let n = 1; n <= 30; n++) await bela.sends(chat, `Message ${n}`);
  await reader.opensHalu(`/chat/${chat}`);
  // This matches parts of a text: "Message 1" would also find "Message 10" to "Message 19", but 12
  // and 30 are each found once.
  const message = (text: string) => reader.page.getByRole('article').filter({ hasText: text });
  const newest = message('Message 30');
  await newest.tap({ trial: true });
  const finger = await fingerOn(newest);
  await finger.presses();
  // Slide slightly downwards too, as a real finger does.
  await finger.slides(120, 5);
  await reader.sees('Cancel reply');
  const field = reader.page.getByLabel('Cancel reply');
  // Gives null while either box is missing, so the poll goes on. A row at 500 with a height of 60
  // ends at 560, and passes if the bar starts at 560 or lower.
  const isAbove = async () => {
    const [row, bar] = [await newest.boundingBox(), await field.boundingBox()];
    return row && bar && row.y + row.height <= bar.y;
  };
  await expect.poll(isAbove).toBe(true);

  const old = message('Message 12');
  // Scrolls to the message, and waits until the list rests.
  await old.tap({ trial: true });
  const place = async () => Math.round((await old.boundingBox())?.y ?? 0);
  const before = await place();
  await asha.sends(chat, 'from the phone');
  await bela.sends(chat, 'Bye');
  // "Bye" is sent last, so wait for its announcement before measuring. Measured earlier, the place
  // would be unchanged simply because nothing had arrived.
  await reader.page.locator('[aria-live=polite]', { hasText: 'Bye' }).waitFor();
  expect(await place()).toBe(before);
});

test('two people find each other and chat, and a message deleted for everyone is gone from both databases', async () => {
  const [asha, bela] = [await visitor('asha'), await visitor('bela', desktop)];
  await asha.signsUp();
  await bela.signsUp();
  await asha.findsAndOpens(bela);
  await asha.writes('Hello Bela!');
  await bela.sees('Hello Bela!');

  // Typed without Enter, so that Asha can see the typing hint before the message exists. The keys
  // go to whatever has the focus, which must be the message field.
  await bela.page.keyboard.type('Shall we meet at the station?');
  await asha.sees('typing…');
  await bela.page.keyboard.press('Enter');
  await asha.chooses('Reply', 'at the station?');
  // Keep the misspelling: the edit below corrects it to "eight", and the edit history must still
  // show "eigth".
  await asha.writes('Yes, at eigth');
  await bela.chooses('React 👍', 'at eigth');
  await asha.sees('👍');

  await asha.chooses('Edit', 'at eigth');
  await asha.fillsIn('Message', 'Yes, at eight');
  await asha.presses('Save edit');
  await bela.chooses('Edit history', 'at eight');
  await bela.sees('Yes, at eigth');
  await bela.page.keyboard.press('Escape');

  await asha.writes('I love you, mum');
  // Bela must have received the text before it is deleted, or its absence from her database would
  // prove nothing.
  await bela.sees('I love you, mum');
  await asha.chooses('Delete for everyone', 'mum');
  await asha.presses('Delete');
  await bela.sees('This message was deleted');
  await asha.sees('You deleted this message');

  // Read the database files as they are on the disk, without signing out first.
  for (const { page } of [asha, bela]) {
    // The icon has the same origin as Halu, so its page reaches the same files, but doesn't run
    // the app that keeps them open.
    await page.goto(new URL('/favicon.ico', page.url()).href);
    const stored = () => page.evaluate(readDatabase).catch(() => '');
    // A failed read gives an empty string, which lacks the deleted text too. Finding a message
    // that was kept first shows that the files can be read.
    await expect.poll(stored).toContain('Hello Bela!');
    expect(await stored()).not.toContain('I love you, mum');
  }
});

/**
 * Text of all database files. Runs in the page, and fails while the previous page has them open.
 */
async function readDatabase() {
  let text = '';
  for await (const folder of (await navigator.storage.getDirectory()).values()) {
    if (!(folder instanceof FileSystemDirectoryHandle)) continue;
    // Decoding replaces bytes that aren't valid text, so plain messages can still be found between
    // a database's binary data.
    for await (const file of (await folder.getDirectoryHandle('.opaque')).values())
      if (file instanceof FileSystemFileHandle) text += await (await file.getFile()).text();
  }
  return text;
}

test("lifting the finger after a long press doesn't choose anything in the menu that it opened", async () => {
  const asha = await visitor('asha');
  await asha.presses('Try the demo');
  await asha.opensChat('Meera Iyer');
  const message = asha.page.getByRole('article').filter({ hasText: 'a key of its own' });
  // Wait until the message no longer moves and nothing covers it.
  await message.tap({ trial: true });
  const finger = await fingerOn(message);
  await finger.presses();
  // The menu opens while the finger is still down. It must also survive the lifting, or there
  // would be no "Select" left to press.
  await asha.sees('Select');
  await finger.letsGo();
  await asha.presses('Select');
  await asha.sees('selected');
});

test('writing, message menus, selecting and searching work with the keyboard alone', async () => {
  const asha = await visitor('asha', desktop);
  await asha.presses('Try the demo');
  await asha.sees('Meera Iyer, open profile');
  const { keyboard } = asha.page;
  // The label is passed as an argument because the function runs in the page and can't see this
  // scope. Part of the label is enough, so "two" finds the message that contains it.
  const hasFocus = (label: string) =>
    asha.page.waitForFunction((name) => document.activeElement?.ariaLabel?.includes(name), label);

  await hasFocus('Message');
  await keyboard.type('one');
  // Shift+Enter only starts a new line, so "one" and "two" become a single message.
  await keyboard.press('Shift+Enter');
  await keyboard.type('two');
  await keyboard.press('Enter');
  // The new message is visible shortly before it becomes the last one in the page.
  await asha.page.waitForFunction(() =>
    [...document.querySelectorAll('[role=article]')].at(-1)?.textContent?.startsWith('one'),
  );

  // The first Shift+Tab focuses the emoji button, the second one the message.
  await keyboard.press('Shift+Tab');
  await keyboard.press('Shift+Tab');
  await hasFocus('two');
  await keyboard.press('ArrowUp');
  await keyboard.press('ArrowUp');
  await hasFocus('The photos I send you, too?');
  await keyboard.press('ContextMenu');
  await hasFocus('React');
  // Escape goes back one step at a time: first from the menu to its message, then from the message
  // to the field.
  await keyboard.press('Escape');
  await hasFocus('The photos I send you, too?');
  await keyboard.press('Escape');
  await hasFocus('Message');

  await asha.chooses('Select', 'The photos');
  await asha.sees('selected');
  await keyboard.press('Escape');
  await hasFocus('Message');
  await asha.presses('Chat options');
  await asha.presses('Search in chat');
  await hasFocus('Search in this chat');
  await keyboard.type('on');
  // The count depends on the demo's messages and on those written above, so changing either can
  // change it.
  await asha.sees('1 of 3');
  await keyboard.press('Enter');
  await asha.sees('2 of 3');
  await keyboard.press('Escape');
  await hasFocus('Message');
});

test('a message written offline is sent by "Retry" after reconnecting, and typing is not interrupted', async () => {
  const [asha, bela] = [await visitor('asha'), await visitor('bela')];
  await asha.signsUp();
  await bela.signsUp();
  await asha.findsAndOpens(bela);
  await asha.writes('I am on the train');
  await bela.findsAndOpens(asha);
  await bela.sees('I am on the train');

  // Going offline affects the whole context, but only Asha's. Bela can still write.
  const line = asha.page.context();
  await line.setOffline(true);
  await asha.writes('in a tunnel');
  // Half of the text is typed before the error appears and half after it. "and on" in the focused
  // field shows that the error took neither the focus nor any letters.
  await asha.page.keyboard.type('and ');
  await asha.sees('Message not sent');
  await asha.page.keyboard.type('on');
  expect(await asha.page.locator('textarea:focus').inputValue()).toBe('and on');
  await asha.presses('Got it');
  await bela.writes('Are you there?');
  await line.setOffline(false);
  // Bela wrote this while Asha was offline, so its arrival shows that the connection is back
  // before "Retry" is pressed.
  await asha.sees('Are you there?');
  await asha.page.getByRole('article').filter({ hasText: 'in a tunnel' }).click();
  await asha.page.getByRole('button', { name: 'Retry' }).dblclick();
  await bela.sees('in a tunnel');
  await asha.page.locator('[aria-modal=true]').waitFor({ state: 'detached' });
  // Ignore the errors that the browser logged while offline.
  asha.errors.length = 0;
});

test('group members can be mentioned by name, and see when only admins may write', async () => {
  const asha = await visitor('asha');
  const [bela, chandra] = await people('bela', 'chandra');
  await asha.signsUp();
  const { conversationRepository, groupRepository } = bela.phone.app;
  // Bela creates the group and so isn't listed. Asha is an ordinary member, whom the later
  // restriction affects.
  const members = [chandra.id, await idOf(asha, bela)];
  const hills = await conversationRepository.createGroupConversation('Hills', members);

  await asha.opensChat('Hills');
  await asha.sees('bela created the group');
  await asha.fillsIn('Message', 'Thank you, @ch');
  await asha.presses('Mention chandra');
  await asha.presses('Send');
  await chandra.seesInList(hills, { lastMessage: { content: 'Thank you, @chandra' } });
  await groupRepository.setPermissions(hills, { onlyAdminsSend: true });
  await asha.sees('Only admins can send messages');
});

test('drafts are kept, messages can be starred and forwarded, and chats muted, pinned and exported', async () => {
  const asha = await visitor('asha', desktop);
  await asha.presses('Try the demo');
  await asha.fillsIn('Message', 'half a sentence');
  await asha.opensChat('Kabir Khan');
  await asha.writes('a whole one');
  await asha.opensChat('Meera Iyer');
  await asha.sees('a whole one');
  // What is typed into a textarea isn't part of the page's text, so its value is read directly.
  await asha.page.waitForFunction(
    () => document.querySelector('textarea')?.value === 'half a sentence',
  );

  await asha.chooses('Star', 'The photos');
  await asha.chooses('Forward', 'The photos');
  await asha.presses('Team Banyan');
  await asha.presses('Send to 1 chat');
  await asha.sees('You: The photos');
  await asha.presses('Chat options');
  await asha.presses('1 week');
  await asha.sees('Muted until');
  await asha.presses('24 hours');
  await asha.sees('New messages disappear after 24 hours');
  await asha.presses('Pin chat');
  await asha.presses('Chat options');
  await asha.presses('Unpin chat');

  // Start waiting before the click, or a fast download could be missed.
  const download = asha.page.waitForEvent('download');
  await asha.page.getByRole('button', { name: /^Team Banyan/ }).click({ button: 'right' });
  await asha.presses('Export chat');
  const file = await download;
  expect(file.suggestedFilename()).toBe('Halu chat - Team Banyan.txt');
  // Without the m flag, $ matches only the very end, so the forwarded message must be the last
  // line of the export.
  expect(await text(await file.createReadStream())).toMatch(/You: The photos I send you, too\?\n$/);
});

/** Whether a message's time, which is the last text of its bubble, covers any other text there. */
function hasCoveredWords(bubble: Element): boolean {
  const texts = document.createTreeWalker(bubble, NodeFilter.SHOW_TEXT);
  const boxes: DOMRect[][] = [];
  while (texts.nextNode()) {
    // A range gives a separate box for each line. One box around the whole text would include the
    // free space beside a short last line, where the time may stand.
    const range = document.createRange();
    range.selectNodeContents(texts.currentNode);
    // Hidden text can't be covered visibly, and would be mistaken for the time if it came last.
    const isUnseen = texts.currentNode.parentElement?.closest('[aria-hidden=true]');
    if (!isUnseen) boxes.push([...range.getClientRects()]);
  }
  // Text is visited in document order, so the last entry is the time. Removing it keeps it from
  // being compared with itself.
  const [time] = boxes.pop() ?? [];
  if (!time) throw new Error('The message has no time.');
  // Boxes that only touch don't count: a word that ends at 80 is clear of a time that starts at
  // 80, but one that ends at 81 is covered if their heights overlap too.
  return boxes
    .flat()
    .some(
      ({ left, right, top, bottom }) =>
        left < time.right && right > time.left && top < time.bottom && bottom > time.top,
    );
}
