/*
 * Walks through the Spaces screens with one or two people per test, and checks what one of them
 * sees after the other has acted. The scene helpers prepare accounts, often with a shared space,
 * and signedIn opens a browser for an account. Some steps skip the screen and go through an
 * account's own client, as `does` and `says` do. The order of steps matters, because waiting for a
 * text or label is also how a test knows that the previous change has arrived.
 */
import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { FOR_MEMBER } from '@/spaces/model/channel';
import { NONE, P } from '@/spaces/model/permissions';
import { desktop, type Visitor } from '../visitor.ts';
import { member, signedIn, spaceOfTwo } from './channelScenes.ts';

test('a friend joins a new space through a link in a chat, and leaves it again', async () => {
  const people = await Promise.all([member('Asha'), member('Bela')]);
  const [asha, bela] = await Promise.all([signedIn(people[0], desktop), signedIn(people[1])]);
  const { conversationRepository } = people[0].account.phone.app;
  // The conversation is created outside the page, which is then loaded again. Bela is offered as
  // 'Invite, Bela' further down.
  await conversationRepository.createDirectConversation(people[1].account.id);
  await asha.page.reload();
  await asha.presses('Spaces');
  await asha.sees('Start or join a Space');
  // count() reads once without waiting, so it is polled until the Calls tab has gone.
  await expect.poll(() => asha.page.getByRole('tab', { name: 'Calls' }).count()).toBe(0);

  // A new space opens even if it was created while the chats were shown.
  await asha.presses('Your chats');
  await pressesAll(asha, 'Create a Space', 'Friends', 'Next');
  // ' V ' is three characters long but only one without its spaces, and the button has to stay
  // disabled.
  await asha.fillsIn('Space name', ' V ');
  expect(await button(asha, 'Create Space').isDisabled()).toBe(true);
  await asha.fillsIn('Space name', 'Valley');
  await asha.page.keyboard.press('Enter');
  await asha.sees('Valley, open menu');

  // The link is limited to one hour and one use. Bela's join uses it up, and her second visit to
  // the same address relies on that.
  await pressesAll(asha, 'Invite people', 'Change', '1 hour', '1', 'Create new link');
  await asha.presses('Invite, Bela');
  await asha.sees('Sent, Bela');
  // The labels contain the unread count, so these buttons are found only once the message has
  // arrived and been counted.
  await pressesAll(bela, 'Spaces', 'Your chats, 1 unread', 'Asha, 1 unread');
  // Wait for the chat to open, because the list also shows the message.
  await bela.sees('Asha, open profile');
  await bela.sees('Join me in Valley on Halu');
  // Takes only the path, such as /s/abc123, out of the page's text. Without a match, the empty
  // array leaves `address` undefined instead of failing here.
  const [address] = /\/s\/\w+/.exec(await bela.page.innerText('body')) ?? [];
  await bela.opensHalu(address);
  await bela.sees('Messages and files are end-to-end encrypted.');
  await bela.presses('Join');
  await bela.sees('Valley, open menu');
  await asha.sees('Joined');
  await asha.page.keyboard.press('Escape');

  await pressesAll(bela, 'Valley, open menu', 'Your name in this Space');
  await bela.fillsIn('Nickname', 'Bee');
  await bela.presses('Save');
  await bela.sees('Nickname: Bee');
  await asha.sees('Bee');
  // Bela's menu is already open and shows her nickname, so a count of zero means that the entry is
  // absent, not late.
  expect(await button(bela, 'Space settings').count()).toBe(0);
  // The same label is pressed twice: first to open the question, then to confirm it.
  await bela.presses('Leave Space');
  await bela.sees('Leave Valley?');
  await bela.presses('Leave Space');
  await bela.sees('Start or join a Space');

  // The invite could only be used once.
  await bela.opensHalu(address);
  await bela.sees('This invite isn’t valid or has expired.');

  // Bela leaves the screen while her space is being created, and stays where she went.
  await bela.opensHalu('/space/create');
  // The creation request is held back until `answer` resolves. Meanwhile Bela can finish the form,
  // close it and return to her chats before the space exists.
  const answer = Promise.withResolvers<void>();
  await bela.page.route('**/space_create', (route) => answer.promise.then(() => route.continue()));
  await pressesAll(bela, 'Friends', 'Next', 'Create Space', 'Close', 'Back to Halu chats');
  // Start waiting before the request is let through, because a response that came earlier would be
  // missed.
  const loaded = bela.page.waitForResponse('**/space_get_snapshot');
  answer.resolve();
  await loaded;
  // These steps only work if the finished creation has not moved Bela into the new space.
  await bela.presses('New chat');
  await bela.fillsIn('Search by name or @username', 'Asha');
});

test('with "online" switched off in the settings, members see the person as offline, and the profile explains it', async () => {
  const { asha, bela, address } = await spaceOfTwo('community');
  const browser = await signedIn(asha, desktop);
  // Asha's own client would be a second connection that could keep her online while the browser
  // hides her.
  asha.store.teardown();
  // Reads the status from Bela's store, so it is what another member is told, not what Asha's
  // screen claims. Each call starts a new poll.
  const seen = () => expect.poll(() => bela.store.users[asha.id]?.status);
  await browser.opensHalu(address);
  await seen().toBe('online');
  await browser.opensHalu('/settings/privacy');
  await browser.presses("Show when I'm online");
  await seen().toBe('offline');
  await browser.opensHalu('/spaces');
  await browser.presses('Open your profile, Asha');
  await browser.presses('Change status, Invisible');
  await browser.presses('Do not disturb');
  await browser.sees('“Show when I’m online” is off, so others see you as offline');
  // The switch outranks the chosen status: even after 'Do not disturb', Bela is still told
  // offline.
  expect(bela.store.users[asha.id]?.status).toBe('offline');
});

test('the channel list shows what other members do, and only what the member may see', async () => {
  const scene = await spaceOfTwo('community');
  const { spaceId, channelId } = scene;
  const [asha, bela] = await Promise.all([signedIn(scene.asha, desktop), signedIn(scene.bela)]);
  for (const somebody of [asha, bela]) await somebody.presses('Spaces');

  await scene.asha.does.createChannel({ spaceId, type: 'category', name: 'Hills' });
  // 'High  Ridge' has two spaces and later appears as high-ridge: the name is put in lower case,
  // and the run of spaces becomes one hyphen.
  for (const name of ['Secret Path', 'High  Ridge']) {
    await asha.presses('Create a channel in Hills');
    if (name === 'Secret Path') await asha.presses('Private channel');
    await asha.fillsIn('Channel name', name);
    await asha.page.getByLabel('Channel name').press('Enter');
    // The dialog must be gone before the next turn, or it could still cover the button that opens
    // it again.
    await asha.page.getByRole('dialog').waitFor({ state: 'detached' });
  }
  // The private channel was created first. Once Bela sees the second one, the missing secret-path
  // is hidden from her and not merely on its way.
  await bela.sees('high-ridge');
  // Creating a channel also opens it for Asha. The typing below relies on this, as it goes to the
  // open channel without a click.
  expect(await button(asha, 'high-ridge').getAttribute('aria-current')).toBe('true');
  expect(await bela.page.innerText('body')).not.toMatch(/secret-path|Create channel/);

  // A collapsed category still shows unread channels.
  await bela.presses('Hills category');
  await button(bela, 'high-ridge').waitFor({ state: 'detached' });
  await asha.page.keyboard.type('Look @bel');
  await asha.page.keyboard.press('Enter');
  await asha.page.keyboard.press('Enter');
  await bela.sees('high-ridge, unread, 1 mention');
  await bela.sees('Valley, 1 mention');
  // Marking as read removes the mention count, so the space's button has the exact name 'Valley'
  // again.
  await pressesAll(bela, 'Valley, open menu', 'Mark as read');
  await button(bela, 'Valley').waitFor();

  // A double click opens only one screen.
  await button(bela, 'walks').dblclick();
  // If the double click had opened two screens, one Back would still leave the channel covering
  // the list.
  await bela.presses('Back');
  await scene.asha.says(channelId, 'Who comes?');
  await button(bela, 'walks, unread').click({ button: 'right' });
  await pressesAll(bela, 'Notifications', 'Mute Channel');
  await bela.sees('Muted until');
  // Wait until the mute is saved before reloading, because the reload could interrupt the request.
  await expect.poll(() => scene.bela.does.getNotificationSettings()).toHaveLength(1);
  await bela.page.reload();
  // The exact name rules out 'walks, unread', so the muted channel has to come back without its
  // unread mark.
  await button(bela, 'walks').waitFor();

  await scene.asha.does.createChannel({ spaceId, type: 'voice', name: 'Hut', userLimit: 8 });
  await asha.presses('Hut');
  await bela.sees('Asha in voice');
  // One of the eight places is taken, and both numbers are padded to two digits.
  await bela.sees('01/08');

  await pressesAll(bela, 'Asha in voice', 'Message');
  await bela.writes('On my way');
  await bela.presses('Back');
  await pressesAll(asha, 'Your chats, 1 unread', 'Bela, 1 unread');
  await asha.page.getByRole('article').filter({ hasText: 'On my way' }).waitFor();
  // Only the start of the label is matched, so a count after the name doesn't matter.
  await asha.page.getByRole('button', { name: /^Valley/ }).click();

  // A sheet that opens over the menu also focuses the name, and keeps it when the device is
  // rotated.
  await asha.presses('Valley, open menu');
  // The locator is evaluated on each use, so last() is the last dialog in the document at the
  // moment of the click.
  const sheet = asha.page.getByRole('dialog').last();
  await sheet.getByLabel('Create channel').click();
  const name = asha.page.getByLabel('Channel name');
  // Combined with :focus, this waits until the field itself has the focus, so that the typed text
  // can't go elsewhere.
  await name.and(asha.page.locator(':focus')).waitFor();
  await asha.page.keyboard.type('low');
  await asha.page.setViewportSize({ width: 800, height: 1280 });
  expect(await name.inputValue()).toBe('low');
  await asha.page.setViewportSize({ width: 1280, height: 800 });
  await pressesAll(asha, 'Cancel', 'Close');

  await button(asha, 'Hills category').click({ button: 'right' });
  await pressesAll(asha, 'Delete Category', 'Delete');
  // Deleting a category keeps its channels. Bela had collapsed Hills, and now high-ridge shows
  // without it.
  await bela.sees('high-ridge');

  await bela.presses('Invite people');
  await bela.sees('You don’t have permission to create invites in this Space.');
});

test('text typed for one channel never ends up in another when an admin adds or deletes channels', async () => {
  const { asha, bela: member, spaceId, channelId } = await spaceOfTwo('community');
  const bela = await signedIn(member, desktop);
  await bela.presses('Spaces');
  // The placeholder contains the channel's name, so it tells which channel a field belongs to.
  const field = (name: string) => bela.page.getByPlaceholder(`Message #${name}`);
  await field('walks').and(bela.page.locator(':focus')).waitFor();
  await bela.page.keyboard.type('Meet ');

  const { id: addedId } = await asha.does.createChannel({ spaceId, type: 'text', name: 'alps' });
  // Position 0 puts alps above walks, so the channel that Bela is typing in moves down in her
  // list.
  await asha.does.reorderChannels(spaceId, [{ id: addedId, parentId: null, position: 0 }]);
  // Waits for the new order on Bela's screen: the pattern matches whole lines, and its first match
  // is the upper channel.
  await expect
    .poll(async () => (await bela.page.innerText('body')).match(/^(alps|walks)$/gm)?.[0])
    .toBe('alps');
  // Bela types on without clicking. 'Meet ' and 'me' arrive as one message in walks only if both
  // the draft and the focus stayed there.
  await bela.page.keyboard.type('me');
  await bela.page.keyboard.press('Enter');
  await expect.poll(() => asha.reads(channelId)).toContain('Meet me');

  // Bela gets the right to write in the channel back while she is typing in a thread beside it.
  const readsOnly = { id: member.id, allow: NONE, deny: P.SEND_MESSAGES };
  // Only Bela loses the right to send here, so the channel's field disappears for her while the
  // thread's stays.
  await asha.does.setOverwrite(channelId, { type: FOR_MEMBER, ...readsOnly });
  await asha.does.createThread({
    parentChannelId: channelId,
    name: 'lunch',
    content: 'Who cooks?',
  });
  await bela.presses('Threads');
  await bela.page.getByRole('dialog').getByText('lunch').click();
  await bela.page.getByPlaceholder('Message lunch').and(bela.page.locator(':focus')).waitFor();
  await field('walks').waitFor({ state: 'detached' });
  await asha.does.removeOverwrite(channelId, FOR_MEMBER, member.id);
  await field('walks').waitFor();
  // Nothing is clicked after the field has returned. If it had taken the focus from the thread, it
  // would now contain 'I do'.
  await bela.page.keyboard.type('I do');
  expect(await field('walks').inputValue()).toBe('');

  await field('walks').click();
  await bela.page.keyboard.type('At ');
  // Bela is in the middle of a message when its channel is deleted and alps opens instead. Neither
  // the draft 'At ' nor the keys pressed afterwards may end up in alps.
  await asha.does.deleteChannel(channelId);
  await field('alps').waitFor();
  await bela.page.keyboard.type('nine');
  expect(await field('alps').inputValue()).toBe('');
});

test('a community is found by name and category and joined with one tap, and its icon is not loaded from other servers', async () => {
  const [asha, newcomer] = await Promise.all([member('Asha'), member('Bela')]);
  // The random part sets this community apart from others in the same database, so the search
  // finds just this one.
  const name = `Lo-fi ${randomUUID().slice(0, 8)}`;
  const iconUrl = 'https://spy.invalid/storage/icon.png';
  const fields = { name, iconUrl, mode: 'community', templateId: 'blank' } as const;
  const { id } = await asha.does.createSpace(fields);
  await asha.does.updateSpace(id, { isDiscoverable: true });
  const bela = await signedIn(newcomer);
  const askedSpy = vi.fn();
  // The route covers the whole context and is set before Spaces is opened, so that an early
  // request for the icon is counted too.
  await bela.page.context().route('https://spy.invalid/**', (route) => {
    askedSpy();
    return route.abort();
  });

  await pressesAll(bela, 'Spaces', 'Discover Spaces');
  await bela.fillsIn('Search communities', name);
  await bela.sees(name);
  // The search text stays while the category changes, so both apply together: no result under
  // Gaming, and the community under Music.
  await bela.presses('Gaming');
  await bela.sees('No communities match');
  await pressesAll(bela, 'Music', name);
  await bela.sees(`${name}, open menu`);
  // The community has been shown in the results and opened by now, so both screens had the chance
  // to request its icon.
  expect(askedSpy).not.toHaveBeenCalled();
  await bela.presses('Back to Halu chats');
  await bela.sees('Calls');
});

test('a preference applies at once and after a restart, until all are reset', async () => {
  const asha = await signedIn(await member('Asha'));
  await asha.presses('Settings');
  await asha.page.getByText('Theme, sounds and messages').click();
  await asha.sees('Today at 9:42 PM');
  await pressesAll(asha, '24-hour', 'Vice Nights');
  await asha.sees('Today at 21:42');

  await asha.page.reload();
  await asha.sees('Today at 21:42');
  // The reset has to bring back 9:42 PM without another reload.
  await pressesAll(asha, 'Back', 'Advanced', 'Reset all preferences', 'Back', 'Accessibility');
  await asha.sees('Today at 9:42 PM');
  await pressesAll(asha, 'Back', 'Back');
  await asha.sees('Discover Spaces');
});

/**
 * The exact match tells 'walks' from 'walks, unread', and the filter skips buttons on hidden
 * screens. The constant may stand below the tests, because they run after the module has loaded.
 */
const button = ({ page }: Visitor, name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true });

/**
 * Goes one by one, because a label may only appear after the press before it.
 */
async function pressesAll(somebody: Visitor, ...labels: string[]) {
  for (const label of labels) await somebody.presses(label);
}
