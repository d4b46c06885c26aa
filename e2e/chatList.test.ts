import { expect, test } from 'vitest';
import { type Person, people } from '../test/person.ts';
import { makeChats } from '../test/sharedDatabase.ts';
import { desktop, idOf, type Visitor, visitor } from './visitor.ts';

test('the list of chats shows what is new, and keeps the order that the person gives it', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela, dev] = await people('bela', 'dev');
  await writes(dev, asha, 'See you');
  await writes(bela, asha, 'Hello', 'Are you there?');
  await asha.sees('Chats, 3 unread');
  await expect.poll(listOf(asha)).toEqual(['bela', 'dev']);

  await choosesFor(asha, 'dev', 'Pin chat');
  await expect.poll(listOf(asha)).toEqual(['dev', 'bela']);
  await choosesFor(asha, 'bela', 'Archive chat');
  await asha.sees('Chats, 1 unread');
  await expect.poll(listOf(asha)).toEqual(['dev']);

  await writes(bela, asha, 'Answer me!');
  await asha.sees('Answer me!');
  await choosesFor(asha, 'bela', 'Delete chat');
  await asha.presses('Delete chat');
  await asha.presses('Archived');
  await asha.presses('Keep chats archived');
  await asha.sees('End-to-end encrypted');
  await writes(bela, asha, 'Hello?');
  await asha.sees('Hello?');
  await asha.presses('Back');
  await expect.poll(listOf(asha)).toEqual(['dev']);
});

test('lists of 200 draw only a screenful, also while they lie under another screen', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela] = await people('bela');
  const id = await idOf(asha, bela);
  await makeChats(id, 200);
  await writes(bela, asha, 'Hello');
  await asha.sees('Hello');
  await asha.presses('Contacts');
  await asha.sees('Somebody');
  await asha.presses('Chats, 1 unread');
  // In a hurry, she presses twice.
  await rowOf(asha, 'bela').dblclick();
  await asha.sees('bela, open profile');
  await makeChats(id, 1);
  await writes(bela, asha, 'Still there?');
  await asha.writes('Yes');
  await bela.seesInList(String(bela.chats.conversations[0]?.id), { unreadCount: 1 });
  expect(await asha.page.getByText(/^Somebody/).count()).toBeLessThan(80);
  await asha.presses('Back');
  await asha.page.waitForURL(/\/chats$/);
  await asha.sees('Somebody');
});

test('while the list of chats is scrolled, new messages move no row under the finger', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela, dev] = await people('bela', 'dev');
  const id = await idOf(asha, bela);
  await writes(bela, asha, 'Hello');
  await makeChats(id, 25);
  await writes(dev, asha, 'Hello');
  await makeChats(id, 10);
  await asha.opensHalu();
  await asha.sees('Chats, 2 unread');
  await asha.page.mouse.move(200, 500);
  await asha.page.mouse.wheel(0, 500);
  await rowOf(asha, 'dev').evaluate((row) => row.scrollIntoView({ block: 'start' }));

  const chatUnderFinger = () =>
    asha.page.evaluate(
      () => document.elementFromPoint(200, 500)?.closest('[data-testid=chat]')?.ariaLabel,
    );
  const chat = await chatUnderFinger();
  expect(chat).toContain('Somebody');
  // Bela's chat is further down, and Dev's is the first that shows.
  await writes(bela, asha, 'Are you there?');
  await asha.sees('Chats, 3 unread');
  expect(await chatUnderFinger()).toBe(chat);
  await writes(dev, asha, 'Are you there?');
  await asha.sees('Chats, 4 unread');
  expect(await chatUnderFinger()).toBe(chat);
});

test('beside an open chat nothing counts as read that nobody sees; a search leads to a message', async () => {
  const asha = await visitor('asha', desktop);
  await asha.signsUp();
  const [bela, dev] = await people('bela', 'dev');
  await writes(bela, asha, 'The tent is in the cellar', 'Bye');
  await asha.sees('Bye');
  await hasReadAll(asha);
  await asha.presses('Contacts');
  await writes(bela, asha, 'One more thing');
  await asha.presses('Chats, 1 unread');
  await hasReadAll(asha);

  await writes(dev, asha, 'Hi');
  await asha.sees('Chats, 1 unread');
  await rowOf(asha, 'dev').click();
  await asha.sees('dev, open profile');
  await asha.fillsIn('Search chats and messages', 'cellar');
  await asha.page.getByRole('button', { name: /cellar/ }).click();
  await asha.sees('bela, open profile');
});

test('in a narrow window, found words are marked in the message, and not in the address', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const [bela] = await people('bela');
  await writes(bela, asha, 'The tent is in the cellar');
  await asha.sees('The tent is in the cellar');
  await asha.fillsIn('Search chats and messages', 'cellar');
  await asha.page.getByRole('button', { name: /cellar/ }).click();
  await asha.page.waitForURL(/messageId=/);
  const words = () => asha.page.getByRole('article').getByText('cellar', { exact: true });
  await words().waitFor();
  expect(asha.page.url()).not.toContain('cellar');

  // Addresses of earlier versions have them.
  await asha.opensHalu(`${new URL(asha.page.url()).pathname}?messageId=1&q=tent`);
  await asha.page.getByRole('article').getByText('tent', { exact: true }).waitFor();
});

test('beside the list stands who was found by name, and a group that was left until it is deleted', async () => {
  const asha = await visitor('asha', desktop);
  await asha.signsUp();
  const [bela, dev] = await people('bela', 'dev');
  await asha.presses('New chat');
  await asha.fillsIn('Search by name or @username', bela.username);
  await asha.sees(`@${bela.username}`);
  await asha.presses('Message');
  await asha.sees('bela, open profile');
  // The browser's history follows the screen a moment later.
  await asha.page.waitForURL(/\/chats/);
  await asha.page.goBack();
  await asha.sees(`@${bela.username}`);

  const { conversationRepository } = bela.phone.app;
  const members = [dev.id, await idOf(asha, bela)];
  const hills = await conversationRepository.createGroupConversation('Hills', members);
  await asha.opensHalu(`/chat/${hills}`);
  await asha.sees('Hills, open profile');
  await rowOf(asha, 'Hills').click();
  await asha.presses('Chat options');
  await asha.presses('Leave group');
  await asha.presses('Leave');
  // Another chat would get what somebody who is removed goes on typing.
  await asha.sees('You are not a member of this group.');
  await asha.sees('You left');
  await choosesFor(asha, 'Hills', 'Delete chat');
  await asha.presses('Delete chat');
  await expect.poll(listOf(asha)).toEqual(['bela']);
});

test('the rail brings the open chat back at its newest message, and takes the other page away', async () => {
  const asha = await visitor('asha', desktop);
  const [bela] = await people('bela');
  await asha.signsUp();
  const chat = await bela.startsChat({ id: await idOf(asha, bela) });
  for (let n = 1; n <= 30; n++) await bela.sends(chat, `Message ${n}`);
  await asha.opensChat('bela');
  const newest = asha.page.getByRole('article').filter({ hasText: 'Message 30' });
  const isInSight = () =>
    newest.evaluate((message) => message.getBoundingClientRect().bottom < window.innerHeight);
  for (const page of ['Channels', 'Starred messages']) {
    await expect.poll(isInSight).toBe(true);
    await asha.presses(page);
    await newest.waitFor({ state: 'hidden' });
    await asha.presses('Chats');
  }
  await expect.poll(isInSight).toBe(true);
  expect(await asha.page.getByLabel('Back').count()).toBe(0);
});

test('the menu key opens the menu of a chat, and the focus comes back to it', async () => {
  const asha = await visitor('asha', desktop);
  await asha.presses('Try the demo');
  await asha.page.getByRole('button', { name: /^Kabir Khan,/ }).focus();
  await asha.page.keyboard.press('Shift+F10');
  await asha.page.locator(':focus[aria-label="Add to favourites"]').waitFor();
  await asha.page.keyboard.press('Tab');
  await asha.page.keyboard.press('Enter');
  await asha.page.locator(':focus[aria-label^="Kabir Khan"][aria-label$="Pinned"]').waitFor();
});

/** Somebody writes to the person in the browser. */
async function writes(friend: Person, reader: Visitor, ...texts: string[]) {
  const { conversationRepository } = friend.phone.app;
  const chat = await conversationRepository.createDirectConversation(await idOf(reader, friend));
  // Newcomers can be written to once their browser has published its keys.
  const send = async (text: string) => (await friend.sends(chat, text)).status;
  for (const text of texts) await expect.poll(() => send(text)).toBe('sent');
}

/** The tab says nothing of unread messages any more. */
const hasReadAll = (person: Visitor) =>
  person.page.getByRole('tab', { name: 'Chats', exact: true }).waitFor();

/** The header beside the list names the chat as well. */
const rowOf = (person: Visitor, chat: string) =>
  person.page.getByRole('button', { name: new RegExp(`^${chat},(?! open profile)`) });

async function choosesFor(person: Visitor, chat: string, action: string) {
  await rowOf(person, chat).click({ button: 'right' });
  await person.presses(action);
}

/** Names of the chats, from top to bottom. */
const listOf = (person: Visitor) => () =>
  rowOf(person, '(bela|dev|Hills)').evaluateAll((rows) =>
    rows.map((row) => row.ariaLabel?.replace(/,.*/, '')),
  );
