/*
 * Checks that focus, unsent text and running work survive what interrupts them, such as reloads,
 * menus, resizing and visits to other pages. Most tests write through typesOn, which compares the
 * whole field after each piece. The calls in a test therefore build on each other, and changing
 * one piece changes what later calls must expect. A second person, where there is one, is only
 * found or written to and never acts.
 */
import { expect, test } from 'vitest';
import { people } from '../test/person.ts';
import { desktop, phone, type Visitor, visitor } from './visitor.ts';

test('after emoji, a reload or a photo, the message field has the focus and its text again', async () => {
  const asha = await visitor('asha', desktop);
  const [bela] = await people('bela');
  await asha.signsUp();
  const { keyboard } = asha.page;
  await asha.presses('New chat');
  // Inserted text goes to the focused element, so the search field must have the focus first.
  await asha.page.locator(':focus[aria-label^="Search by name"]').waitFor();
  // Insert the whole name at once. A pause while typing would find other people called Bela.
  await keyboard.insertText(bela.username);
  await asha.presses('Message');
  await typesOn(asha, 'Good morning ', 'Good morning ');

  await asha.presses('Emoji, stickers and more');
  await asha.page.getByText('😃').first().click();
  await keyboard.press('Escape');
  await typesOn(asha, ' all', 'Good morning 😃 all');
  await asha.page.reload();
  // The draft must return with the cursor at its end. At the start, the result would be "!Good
  // morning 😃 all".
  await typesOn(asha, '!', 'Good morning 😃 all!');
  await keyboard.press('Enter');

  // A screenshot provides a real JPEG without a file in the repository.
  await asha.attaches(
    'Gallery',
    'sea.jpg',
    'image/jpeg',
    await asha.page.screenshot({ type: 'jpeg' }),
  );
  await typesOn(asha, 'a', 'a');
  await asha.presses('Open photo');
  await asha.sees('Decrypted on this device');
  await keyboard.press('Escape');
  await typesOn(asha, 'b', 'ab');

  // These bytes are no image despite the name and type, so the file must appear as a document.
  await asha.attaches('Gallery', 'odd.jpg', 'image/jpeg', Buffer.from('no picture'));
  await asha.sees('Open document odd.jpg');
});

test('a reply and an edit are kept when the tablet is turned, and an edit also while selecting', async () => {
  const asha = await visitor('asha', desktop);
  await asha.presses('Try the demo');
  await asha.opensChat('Kabir Khan');
  await asha.writes('At six');
  await asha.chooses('Reply', 'At six');
  await typesOn(asha, 'or', 'or');
  async function turnsAndSees(bar: string) {
    for (const width of [800, 1280]) {
      await asha.page.setViewportSize({ width, height: 800 });
      // Only the narrow layout has the chat in its URL. Waiting for that ensures that the bar is
      // looked for in the new layout, not found in the one about to go.
      await expect.poll(() => asha.page.url().includes('/chat/')).toBe(width === 800);
      await asha.sees(bar);
    }
  }
  await turnsAndSees('Cancel reply');
  await typesOn(asha, ' seven', 'or seven');

  await asha.chooses('Edit', 'At six');
  await typesOn(asha, ' sharp', 'At six sharp');
  await turnsAndSees('Editing message');
  await asha.chooses('Select', 'At six');
  await asha.sees('Cancel selection');
  // Wait until the menu is gone, so that Escape ends the selection and isn't taken by the menu.
  await asha.page.locator('[aria-modal=true]').first().waitFor({ state: 'detached' });
  await asha.page.keyboard.press('Escape');
  // The edit continues after the selection with its earlier text: "At six sharp" becomes "At six
  // sharp!".
  await typesOn(asha, '!', 'At six sharp!');
});

test('Escape ends a chat search, arrow keys move through the chats, and hints mention the right-click', async () => {
  const asha = await visitor('asha', desktop);
  await asha.presses('Try the demo');
  await asha.fillsIn('Search chats and messages', 'nobody');
  // An empty list shows that the search took effect. Only then does a chat found after Escape
  // prove that the search ended.
  await asha.page.getByTestId('chat').first().waitFor({ state: 'detached' });
  await asha.page.keyboard.press('Escape');
  await asha.page.locator('[data-testid=chat][aria-current=true]').focus();
  await asha.page.keyboard.press('ArrowDown');
  // The arrow key moves only the focus. If it also opened the chat, that chat would be the current
  // one and wouldn't match.
  await asha.page.locator('[data-testid=chat][aria-current=false]:focus').waitFor();
  await asha.presses('Starred messages');
  await asha.sees('Right-click');
});

test('a voice recording continues while selecting messages, and can be sent after visiting another page', async () => {
  const asha = await visitor('asha', { ...desktop, permissions: ['microphone'] });
  const [bela] = await people('bela');
  await asha.signsUp();
  await startsChat(asha, bela);
  await typesOn(asha, 'Listen', 'Listen');
  await asha.presses('Send');
  // Lock the recording with keys, because a busy page can mistake a click for a short hold.
  await asha.page.getByLabel('Record voice message').focus();
  // Space is held down and not released, so that ArrowUp comes during the hold and locks the
  // recording.
  await asha.page.keyboard.down(' ');
  await asha.page.keyboard.press('ArrowUp');
  await asha.chooses('Select', 'Listen');
  await asha.sees('Send voice message');
  const timer = asha.page.getByRole('timer');
  // Matches 0:01 to 0:09 but not 0:00, so the recording must have advanced.
  await timer.filter({ hasText: /0:0[1-9]/ }).waitFor();
  await asha.presses('Contacts');
  await asha.sees(`@${bela.username}`);
  await asha.presses('Chats');
  await asha.presses('Send voice message');
  await asha.sees('Play voice message');
});

test('a double click on "Send" or "Save edit" does not press the button that replaces it', async () => {
  const asha = await visitor('asha', { ...desktop, permissions: ['microphone'] });
  const [bela] = await people('bela');
  await asha.signsUp();
  await startsChat(asha, bela);
  // The exact name keeps "Send" from also matching longer labels such as "Send voice message".
  const pressesTwice = (label: string) =>
    asha.page.getByRole('button', { name: label, exact: true }).dblclick();
  await typesOn(asha, 'At six', 'At six');
  await pressesTwice('Send');
  // This draft is set aside during the edit. When it returns, "Send" can take the place of "Save
  // edit", right under the second click.
  await typesOn(asha, 'Or rather', 'Or rather');
  await asha.chooses('Edit', 'At six');
  await typesOn(asha, ' sharp', 'At six sharp');
  await pressesTwice('Save edit');
  await asha.sees('edited');
  // Had the second click sent the draft, the field would now hold only " not".
  await typesOn(asha, ' not', 'Or rather not');
  // A timer would mean that the second click on "Send" had started a voice recording.
  expect(await asha.page.getByRole('timer').count()).toBe(0);
});

test('on a small phone, every button is on the screen', async () => {
  const asha = await visitor('asha');
  // A missing box gives NaN, which fails every comparison, so an absent button can't pass. With x
  // 250 and width 40, `right` is 290.
  const place = async (name: string | RegExp) => {
    const box = await asha.page.getByLabel(name).or(asha.page.getByText(name)).last().boundingBox();
    return {
      right: Number(box?.x) + Number(box?.width),
      bottom: Number(box?.y) + Number(box?.height),
    };
  };
  for (const way of ['Create an account', 'Try the demo'])
    expect((await place(way)).bottom).toBeLessThan(Number(phone.viewport?.height));
  await asha.fillsIn('Email', 'nobody@halu.test');
  await asha.fillsIn('Password', 'Not-the-one-1');
  await asha.presses('Sign in');
  await asha.presses('Got it');
  await asha.page.locator(':focus[aria-label=Password]').waitFor();
  // The refused sign-in above is intended, so the errors it logged are dropped.
  asha.errors.length = 0;

  await asha.page.setViewportSize({ width: 320, height: 640 });
  await asha.presses('Try the demo');
  await asha.opensChat('Kabir Khan');
  await asha.page.getByRole('article').last().click({ button: 'right' });
  expect((await place(/^React /)).right).toBeLessThanOrEqual(320 - 22);
  await asha.page.keyboard.press('Escape');
  await asha.presses('Chat options');
  await asha.presses('Search in chat');
  await asha.fillsIn('Search in this chat', 'nothing here');
  await asha.sees('No matches');
  for (const label of ['Close search', 'Chat options', 'Starred messages'])
    await asha.presses(label);
  await asha.sees('Long-press');
});

/** Only for large screens, where each person found has a card with the button "Message". */
async function startsChat(person: Visitor, other: { username: string }) {
  await person.presses('New chat');
  await person.fillsIn('Search by name or @username', other.username);
  await person.presses('Message');
}

/** Types into the message field, which must already have the focus, and checks its whole text. */
async function typesOn(person: Visitor, words: string, whole: string) {
  // The locator is looked up again for each use, so reading the value below also fails if the
  // focus was lost while typing.
  const field = person.page.locator('textarea:focus');
  await field.waitFor();
  await person.page.keyboard.type(words);
  // Comparing everything also reveals lost text or a misplaced cursor: "or" and " seven" must give
  // "or seven", not " sevenor".
  expect(await field.inputValue()).toBe(whole);
}
