/*
 * Checks the demo, which needs no account: it writes its Spaces to localStorage only once it is
 * started, and lets people look around and write to members but not invite anyone.
 */
import { expect, test } from 'vitest';
import { untilFetchedAhead } from './firstScreen.ts';
import { desktop, visitor } from './visitor.ts';

const KEY = 'halu_spaces_demo_v2.demo-user';

test('Spaces store nothing before signing in, and the demo has its own Spaces', async () => {
  const asha = await visitor('asha');
  const stored = () => asha.page.evaluate((key) => localStorage.getItem(key), KEY);
  // The code for Spaces is fetched while the sign-in screen is open, and must not run by itself.
  await untilFetchedAhead(asha.page);
  expect(await stored()).toBeNull();
  await asha.presses('Try the demo');
  // The entry is written some time after the press, so the read is repeated. While it is still
  // null, the check just fails that round.
  await expect.poll(stored).toContain('Halu Community');
});

test('in the demo, inviting people needs a real account, and members of a Space can be messaged', async () => {
  const asha = await visitor('asha', desktop);
  await asha.presses('Try the demo');
  await asha.presses('Spaces');
  await asha.presses('Invite people');
  await asha.sees('Inviting people needs a real account.');
  // The dialog already shows its explanation, so zero means that it offers no link to copy or
  // share.
  expect(await asha.page.getByRole('button', { name: /^(Copy|Share)$/ }).count()).toBe(0);
  await asha.page.keyboard.press('Escape');

  await asha.page.getByText('Hosting the town hall').click();
  await asha.presses('Message');
  await asha.sees('Each one is locked with a key of its own.');
});
