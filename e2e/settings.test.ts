/*
 * Drives the settings screens in a browser as Asha, and checks what remains after a restart, a
 * refused save or a lost connection. In the privacy test, Bela acts through the stores and
 * repositories of the app instead of a browser, so that the effects are observed from another
 * account. Errors that a step provokes on purpose are taken out of `errors` with `splice(0)` and
 * compared soon afterwards. The steps within a test build on each other, because later
 * expectations depend on which switches earlier presses have flipped.
 */
import { expect, test } from 'vitest';
import { people } from '../test/person.ts';
import { desktop, idOf, type Visitor, visitor } from './visitor.ts';

test('privacy settings take effect for others, survive a restart, and are undone if saving fails', async () => {
  const [asha, [bela]] = await Promise.all([visitor('asha'), people('bela')]);
  await asha.signsUp();
  const { supabase, conversationRepository } = bela.phone.app;
  const id = await idOf(asha, bela);
  const chat = await conversationRepository.createDirectConversation(id);
  await bela.opens(chat);
  // Asks with Bela's session about Asha's id, so the answer is what the server reveals to Bela,
  // whatever Asha's own screen shows.
  const ask = async (question: 'may_see_online' | 'get_last_seen') =>
    (await supabase.rpc(question, { p_user_id: id })).data;
  // Asha counts as typing as long as her id is a key of the chat's `typing` object. The fallback
  // covers a chat that Bela's store doesn't hold.
  const isTyping = () => id in (bela.messages.chats[chat]?.typing ?? {});
  await bela.sends(chat, 'Hello');
  await asha.opensChat('bela');
  // Type more letters until Bela notices, because Bela may join the topic after the first ones.
  let text = '';
  const types = async () => {
    text += 'H';
    await asha.fillsIn('Message', text);
    return isTyping();
  };
  await expect.poll(types).toBe(true);
  await asha.writes('Hi');
  await bela.sees(chat, 'Hello', 'Hi');
  await bela.seesTicks(chat, 'read');
  // These answers before the change give the later `false` and `null` their meaning: without them,
  // a server that reveals nothing at all would pass too.
  expect(await ask('may_see_online')).toBe(true);
  await expect.poll(() => ask('get_last_seen')).not.toBeNull();
  await asha.page.goBack();

  await asha.presses('Settings');
  await asha.presses('Edit profile, asha');
  // A name of spaces alone is refused, while the spaces around ' Asha Rao ' are trimmed before
  // Bela gets the name.
  await asha.fillsIn('Display name', '   ');
  await asha.presses('Save');
  await asha.sees('Name required');
  await asha.presses('Got it');
  await asha.fillsIn('Display name', ' Asha Rao ');
  await asha.presses('Save');
  await asha.sees('Asha Rao');
  await bela.chats.load();
  await bela.seesInList(chat, { otherUser: { displayName: 'Asha Rao' } });

  // Each press flips a switch. Afterwards the first three are off and 'Auto-download photos' is
  // on, which the last check of the settings screen relies on.
  for (const choice of [
    'Read receipts',
    'Typing indicators',
    'Sound effects',
    'Auto-download photos',
  ])
    await asha.presses(choice);
  await asha.presses('Last seen, online, notifications');
  await asha.sees('App lock needs the Android app.');
  for (const choice of ['24 hours', 'Nobody', "Show when I'm online", 'Show sender name'])
    await asha.presses(choice);
  await expect.poll(() => ask('may_see_online')).toBe(false);
  await expect.poll(() => ask('get_last_seen')).toBeNull();
  const privacy = ['24 hours', 'Nobody', 'Show sender name'];
  await expect.poll(() => chosenBy(asha)).toEqual(privacy);

  // From here on, saving fails: the browser gets this 403 and the request doesn't reach the
  // server, so the settings stored there keep their values.
  await asha.page.route('**/user_settings*', (request) =>
    request.fulfill({ status: 403, json: { message: 'Not now' } }),
  );
  const refused = ['Read receipts', 'Typing indicators', 'Off', 'Everyone', "Show when I'm online"];
  for (const choice of [...refused, 'Show sender name']) {
    await asha.presses(choice);
    await asha.sees('Could not save');
    await asha.presses('Got it');
    // The screen may show the new choice for a moment, so this polls until the old one is back.
    // For example, after 'Everyone' is refused, 'Nobody' must be selected again.
    await expect.poll(() => chosenBy(asha)).toEqual(privacy);
    // `splice(0)` returns the errors and empties the list, so every round must cause exactly one
    // error of its own.
    expect(asha.errors.splice(0)).toEqual([expect.stringContaining('403')]);
  }
  await asha.presses('Back');
  await asha.presses('Read receipts');
  await asha.sees("Couldn't save");
  expect(asha.errors.splice(0)).toEqual([expect.stringContaining('403')]);

  await asha.opensHalu('/settings/privacy');
  await expect.poll(() => chosenBy(asha)).toEqual(privacy);
  await asha.presses('Back');
  await expect.poll(() => chosenBy(asha)).toEqual(['System', 'Auto-download photos']);

  // Asha reads a message and answers it. Bela must see only "delivered", and nobody typing.
  let hasSeenTyping = false;
  // Remembers even a brief typing state. A single look at the end would miss one that had come and
  // gone before Asha's answer arrived.
  bela.phone.app.useMessagesStore.subscribe(() => {
    hasSeenTyping ||= isTyping();
  });
  // Open the list before the message arrives, because the tab's label then includes the unread
  // count.
  await asha.presses('Chats');
  await bela.sends(chat, 'Are you there?');
  await asha.opensChat('bela');
  await asha.sees('Are you there?');
  await asha.writes('Yes');
  await bela.sees(chat, 'Hello', 'Hi', 'Are you there?', 'Yes');
  // The ticks belong to Bela's two messages. 'Hello' was read before receipts were turned off and
  // stays 'read', while 'Are you there?' gets no further than 'delivered'.
  await bela.seesTicks(chat, 'read', 'delivered');
  expect(hasSeenTyping).toBe(false);
});

test('a theme, a custom accent colour and a language apply at once, and are kept after a restart', async () => {
  const asha = await visitor('asha', desktop);
  await asha.presses('Try the demo');
  await asha.presses('Settings');
  await asha.presses('Themes & customize');
  // Wait for the new screen, because the settings screen below it has buttons for the same themes.
  await asha.sees('Accent colour');
  for (const choice of ['Midnight', '#2FE6CB', 'Retro', 'Back', 'Language', 'தமிழ், Tamil'])
    await asha.presses(choice);
  await asha.sees('அமைப்புகள்');

  await asha.opensHalu();
  // The Tamil name proves that the language was kept, and the colour of the same button proves it
  // for the accent. The locator looks the button up anew on every poll.
  const signIn = asha.page.getByRole('button', { name: 'உள்நுழை', exact: true });
  const fill = () => signIn.evaluate((button) => getComputedStyle(button).backgroundColor);
  // This is the chosen #2FE6CB in decimal: 2F is 47, E6 is 230 and CB is 203.
  await expect.poll(fill).toBe('rgb(47, 230, 203)');
});

test('a language that was chosen offline is applied after reconnecting', async () => {
  const asha = await visitor('asha');
  const { page } = asha;
  await asha.presses('Try the demo');
  await asha.presses('Settings');
  await asha.sees('Language');
  await page.context().setOffline(true);
  // Starts to listen before the press, and is awaited later. If it were awaited here, the press
  // would never come; if it started after the press, it could miss the failure.
  const isMissed = page.waitForEvent('requestfailed', (request) => request.url().endsWith('.js'));
  await asha.presses('Language');
  await asha.presses('हिन्दी, Hindi');
  // Reconnecting any earlier could let the script load at the first attempt, and then nothing
  // would be tested about recovery.
  await isMissed;
  await page.context().setOffline(false);
  await asha.sees('सेटिंग्स');
  const others = asha.errors.splice(0).filter((error) => !error.includes('INTERNET_DISCONNECTED'));
  expect(others).toEqual([]);
});

test('checking for updates in a browser finds a newer build, and shows an error if the check fails', async () => {
  const asha = await visitor('asha');
  await asha.presses('Try the demo');
  await asha.presses('Settings');
  await asha.presses('Halu 1.0.0 on this device');
  await asha.sees('You have the latest version.');
  // Replaces the answer to one request for the start page. After that, requests go to the real
  // host again, which is why the reload at the end opens the real app.
  const hostAnswers = (answer: { status?: number; body?: string }) =>
    asha.page.route(
      ({ pathname }) => pathname === '/',
      (request) => request.fulfill(answer),
      { times: 1 },
    );

  await hostAnswers({ status: 503 });
  await asha.presses('Check for updates');
  await asha.sees('Update check failed (503)');
  // The message from the first, successful check must be gone, or the screen would contradict
  // itself.
  expect(await asha.page.innerText('body')).not.toContain('latest version');
  expect(asha.errors.splice(0)).toEqual([expect.stringContaining('503')]);

  await hostAnswers({ body: '<script src="/_expo/static/js/web/entry-newer.js"></script>' });
  await asha.presses('Check for updates');
  const placeOf = (name: string) => asha.page.getByRole('button', { name }).boundingBox();
  const pill = await placeOf('New version · Reload');
  // The screen must make room for the pill. If the pill starts at 10 and is 40 high, 'Back' must
  // start at 50 or lower down. This polls because the layout may still be moving.
  await expect
    .poll(async () => (await placeOf('Back'))?.y)
    .toBeGreaterThanOrEqual(Number(pill?.y) + Number(pill?.height));
  await asha.presses('New version · Reload');
  await asha.sees('Welcome back');
});

/** Labels of the switches that are on and the options that are selected on the visible screen. */
const chosenBy = ({ page }: Visitor) =>
  page
    .locator('[aria-checked=true]:visible')
    .evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel));
