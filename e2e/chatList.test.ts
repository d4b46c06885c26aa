/*
 * Checks the order, the unread counts and the scrolling of the chat list, and how it works
 * together with search, menus and the open chat. Friends without a browser write to a person whose
 * list is on the screen, and the tests wait for the unread count in the tab "Chats" to know that a
 * message has arrived. On a phone, a chat covers the list. On a large screen both are visible, so
 * some tests are about what stays open, what counts as read and where the focus is.
 */
import { expect, test } from 'vitest';
import { type Person, people } from '../test/person.ts';
import { makeChats } from '../test/sharedDatabase.ts';
import { desktop, idOf, type Visitor, visitor } from './visitor.ts';

test('the chat list counts unread messages, and keeps pinned, archived and deleted chats in their place', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela, dev] = await people('bela', 'dev');
  await writes(dev, asha, 'See you');
  await writes(bela, asha, 'Hello', 'Are you there?');
  // One message from Dev and two from Bela.
  await asha.sees('Chats, 3 unread');
  // Bela wrote last, so she is on top. The list is read again until it fits. It looks for the
  // names bela, dev and Hills, so a chat with another name would go unnoticed here.
  await expect.poll(listOf(asha)).toEqual(['bela', 'dev']);

  await choosesFor(asha, 'dev', 'Pin chat');
  await expect.poll(listOf(asha)).toEqual(['dev', 'bela']);
  await choosesFor(asha, 'bela', 'Archive chat');
  // Bela's two unread messages no longer count once her chat is archived: 3 - 2 = 1.
  await asha.sees('Chats, 1 unread');
  await expect.poll(listOf(asha)).toEqual(['dev']);

  // A new message brings the archived chat back into the list, where it can be deleted.
  await writes(bela, asha, 'Answer me!');
  await asha.sees('Answer me!');
  await choosesFor(asha, 'bela', 'Delete chat');
  // The first "Delete chat" is in the menu, and this one confirms it.
  await asha.presses('Delete chat');
  await asha.presses('Archived');
  // With this setting on, Bela's next message appears among the archived chats, and the main list
  // still shows Dev alone.
  await asha.presses('Keep chats archived');
  await asha.sees('End-to-end encrypted');
  await writes(bela, asha, 'Hello?');
  await asha.sees('Hello?');
  await asha.presses('Back');
  await expect.poll(listOf(asha)).toEqual(['dev']);
});

test('lists of 200 chats and contacts draw only the visible rows, also while another screen covers them', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela] = await people('bela');
  const id = await idOf(asha, bela);
  await makeChats(id, 200);
  await writes(bela, asha, 'Hello');
  await asha.sees('Hello');
  // Visit the contacts too, so that both long lists have been drawn before the rows are counted.
  await asha.presses('Contacts');
  await asha.sees('Somebody');
  await asha.presses('Chats, 1 unread');
  // A double click must open the chat only once, so that one "Back" closes it.
  await rowOf(asha, 'bela').dblclick();
  await asha.sees('bela, open profile');
  // Change the list while the open chat covers it, because an update in the background must not
  // draw all rows either.
  await makeChats(id, 1);
  await writes(bela, asha, 'Still there?');
  await asha.writes('Yes');
  // Asha's answer has reached Bela, so the page has had time to handle the messages before it.
  await bela.seesInList(String(bela.chats.conversations[0]?.id), { unreadCount: 1 });
  // There are 201 such chats, and the contacts have rows with this name as well. Fewer than 80 in
  // the page means that most are not drawn.
  expect(await asha.page.getByText(/^Somebody/).count()).toBeLessThan(80);
  await asha.presses('Back');
  await asha.page.waitForURL(/\/chats$/);
  await asha.sees('Somebody');
});

test('new messages appear at the top of the chat list, but move no rows once it is scrolled down', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela, dev, eva] = await people('bela', 'dev', 'eva');
  const id = await idOf(asha, bela);
  await writes(bela, asha, 'Hello');
  // These chats push Bela's row down, and the next ten do the same to Dev's. The order in which
  // the chats are made therefore decides which row is below the screen later.
  await makeChats(id, 25);
  await writes(dev, asha, 'Hello');
  await makeChats(id, 10);
  await asha.opensHalu();
  await asha.sees('Chats, 2 unread');
  // Gives the distance from the top of the window, or 0 if the row isn't drawn.
  const placeOf = async (chat: string) => (await rowOf(asha, chat).boundingBox())?.y ?? 0;
  const top = await placeOf('Somebody 10');
  // The wheel scrolls what is under the mouse, so move it over the list first.
  await asha.page.mouse.move(200, 500);
  // The top chat is still visible after scrolling this little.
  await asha.page.mouse.wheel(0, 20);
  await expect.poll(() => placeOf('Somebody 10')).toBe(top - 20);
  await writes(eva, asha, 'Hello');
  await asha.sees('Chats, 3 unread');
  // Eva's row takes exactly the place that the top chat had after scrolling by 20 pixels, so the
  // others have moved down by one.
  expect(await placeOf('eva')).toBe(top - 20);

  await asha.page.mouse.wheel(0, 500);
  // Puts Dev's row at the upper edge. His next message then removes the very row at which the
  // visible part begins.
  await rowOf(asha, 'dev').evaluate((row) => row.scrollIntoView({ block: 'start' }));

  // Names the chat at a fixed point of the screen. If rows moved, another chat would be there.
  const chatUnderFinger = () =>
    asha.page.evaluate(
      () => document.elementFromPoint(200, 500)?.closest('[data-testid=chat]')?.ariaLabel,
    );
  const chat = await chatUnderFinger();
  expect(chat).toContain('Somebody');
  // Bela's chat is below the visible rows, and Dev's is the first visible one.
  await writes(bela, asha, 'Are you there?');
  // Wait for the count before looking, otherwise the check could pass before the message has
  // arrived.
  await asha.sees('Chats, 4 unread');
  expect(await chatUnderFinger()).toBe(chat);
  await writes(dev, asha, 'Are you there?');
  await asha.sees('Chats, 5 unread');
  expect(await chatUnderFinger()).toBe(chat);
});

test('on a large screen, only visible messages count as read, and a search result opens its chat', async () => {
  const asha = await visitor('asha', desktop);
  await asha.signsUp();
  const [bela, dev] = await people('bela', 'dev');
  await writes(bela, asha, 'The tent is in the cellar', 'Bye');
  await asha.sees('Bye');
  // The chat has opened by itself on the large screen, so both messages are visible and count as
  // read.
  await hasReadAll(asha);
  // The contacts now hide Bela's chat. Her next message must stay unread, although her chat was
  // the last one open, until Asha returns to it.
  await asha.presses('Contacts');
  await writes(bela, asha, 'One more thing');
  await asha.presses('Chats, 1 unread');
  await hasReadAll(asha);

  await writes(dev, asha, 'Hi');
  await asha.sees('Chats, 1 unread');
  // Open another chat first, so that the search result really has to switch to Bela's.
  await rowOf(asha, 'dev').click();
  await asha.sees('dev, open profile');
  await asha.fillsIn('Search chats and messages', 'cellar');
  await asha.page.getByRole('button', { name: /cellar/ }).click();
  await asha.sees('bela, open profile');
});

test('on a large screen, the first chat opens without taking the focus from the search', async () => {
  const asha = await visitor('asha', desktop);
  await asha.signsUp();
  const [bela] = await people('bela');
  const search = asha.page.getByLabel('Search chats and messages', { exact: true });
  await search.click();
  // Typing goes to whatever has the focus. If the chat that opens in between took it, "menu" would
  // be missing from the search field.
  await asha.page.keyboard.type('lunch ');
  await writes(bela, asha, 'Hello');
  await asha.sees('bela, open profile');
  await asha.page.keyboard.type('menu');
  expect(await search.inputValue()).toBe('lunch menu');
});

test('on a phone, a search result marks the words in the message, without putting them in the URL', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela] = await people('bela');
  await writes(bela, asha, 'The tent is in the cellar');
  await asha.sees('The tent is in the cellar');
  await asha.fillsIn('Search chats and messages', 'cellar');
  await asha.page.getByRole('button', { name: /cellar/ }).click();
  await asha.page.waitForURL(/messageId=/);
  // With `exact`, the whole text of an element must be "cellar". The complete message doesn't
  // match, so this finds the marked word alone.
  const words = () => asha.page.getByRole('article').getByText('cellar', { exact: true });
  await words().waitFor();
  expect(asha.page.url()).not.toContain('cellar');

  // URLs of earlier versions contain the words, and still have to work.
  await asha.opensHalu(`${new URL(asha.page.url()).pathname}?messageId=1&q=tent`);
  await asha.page.getByRole('article').getByText('tent', { exact: true }).waitFor();
});

test('on a large screen, "Back" returns to the people search, and a group stays open after leaving it', async () => {
  const asha = await visitor('asha', desktop);
  await asha.signsUp();
  const [bela, dev] = await people('bela', 'dev');
  await asha.presses('New chat');
  await asha.fillsIn('Search by name or @username', bela.username);
  await asha.sees(`@${bela.username}`);
  await asha.presses('Message');
  await asha.sees('bela, open profile');
  // The browser's history is updated shortly after the screen.
  await asha.page.waitForURL(/\/chats/);
  await asha.page.goBack();
  await asha.sees(`@${bela.username}`);

  const { conversationRepository } = bela.phone.app;
  // The creator, Bela, is not in the list of members she passes.
  const members = [dev.id, await idOf(asha, bela)];
  const hills = await conversationRepository.createGroupConversation('Hills', members);
  await asha.opensHalu(`/chat/${hills}`);
  await asha.sees('Hills, open profile');
  // Choosing the row of the chat that is already open must keep it open.
  await rowOf(asha, 'Hills').click();
  await asha.presses('Chat options');
  await asha.presses('Leave group');
  await asha.presses('Leave');
  // The group stays open. Otherwise, a removed member who is typing would continue in another chat.
  await asha.sees('You are not a member of this group.');
  await asha.sees('You left');
  await choosesFor(asha, 'Hills', 'Delete chat');
  await asha.presses('Delete chat');
  // Deleting removes the group that Asha left, and the chat with Bela is the one that remains.
  await expect.poll(listOf(asha)).toEqual(['bela']);
});

test('"Chats" in the side bar closes the other page, and shows the newest message of the open chat', async () => {
  const asha = await visitor('asha', desktop);
  const [bela] = await people('bela');
  await asha.signsUp();
  const chat = await bela.startsChat({ id: await idOf(asha, bela) });
  // Send one after the other, so that "Message 30" is the newest. Thirty messages don't fit on the
  // screen at once.
  for (let n = 1; n <= 30; n++) await bela.sends(chat, `Message ${n}`);
  await asha.opensChat('bela');
  const newest = asha.page.getByRole('article').filter({ hasText: 'Message 30' });
  // The message is in sight if its lower edge is above the bottom of the window. Being in the page
  // is not enough, because it could be scrolled out of view.
  const isInSight = () =>
    newest.evaluate((message) => message.getBoundingClientRect().bottom < window.innerHeight);
  for (const page of ['Channels', 'Starred messages']) {
    await expect.poll(isInSight).toBe(true);
    await asha.presses(page);
    // Wait until the other page has covered the chat. Otherwise the next check could still see the
    // chat from before.
    await newest.waitFor({ state: 'hidden' });
    await asha.presses('Chats');
  }
  await expect.poll(isInSight).toBe(true);
  // A "Back" button would mean that the other page is still open.
  expect(await asha.page.getByLabel('Back').count()).toBe(0);
});

test("Shift+F10 opens a chat's menu, and the focus returns to the chat afterwards", async () => {
  const asha = await visitor('asha', desktop);
  // The demo brings its own chats, so no account is needed.
  await asha.presses('Try the demo');
  await asha.page.getByRole('button', { name: /^Kabir Khan,/ }).focus();
  await asha.page.keyboard.press('Shift+F10');
  await asha.page.locator(':focus[aria-label="Add to favourites"]').waitFor();
  // Tab moves from the first entry of the menu to the next, and Enter chooses it. The label that
  // ends in "Pinned" proves that it worked, and `:focus` that the row has the focus again.
  await asha.page.keyboard.press('Tab');
  await asha.page.keyboard.press('Enter');
  await asha.page.locator(':focus[aria-label^="Kabir Khan"][aria-label$="Pinned"]').waitFor();
});

/** Sends messages from a friend to the person in the browser. */
async function writes(friend: Person, reader: Visitor, ...texts: string[]) {
  const { conversationRepository } = friend.phone.app;
  const chat = await conversationRepository.createDirectConversation(await idOf(reader, friend));
  // Retry, because a new account gets messages only after its browser has published its keys.
  const send = async (text: string) => (await friend.sends(chat, text)).status;
  // Each text has to be sent before the next one starts, which keeps them in order.
  for (const text of texts) await expect.poll(() => send(text)).toBe('sent');
}

/** Waits until the tab "Chats" shows no unread messages. */
const hasReadAll = (person: Visitor) =>
  person.page.getByRole('tab', { name: 'Chats', exact: true }).waitFor();

/** The chat's row in the list. The header of the open chat has a similar label, so leave it out. */
const rowOf = (person: Visitor, chat: string) =>
  person.page.getByRole('button', { name: new RegExp(`^${chat},(?! open profile)`) });

/**
 * A right click opens the row's menu. Some actions, such as deleting, ask again, and the caller
 * has to confirm them.
 */
async function choosesFor(person: Visitor, chat: string, action: string) {
  await rowOf(person, chat).click({ button: 'right' });
  await person.presses(action);
}

/** Names of the listed chats, from top to bottom. */
const listOf = (person: Visitor) => () =>
  rowOf(person, '(bela|dev|Hills)').evaluateAll((rows) =>
    rows.map((row) => row.ariaLabel?.replace(/,.*/, '')),
  );
