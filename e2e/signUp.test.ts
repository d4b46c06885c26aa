/*
 * Covers the ways into the app for someone who is new: signing up on a small and a large screen,
 * signing up by keyboard alone, and trying the demo without an account.
 */
import { test } from 'vitest';
import { person } from '../test/person.ts';
import { desktop, phone, visitor } from './visitor.ts';

test.for([
  ['a phone', phone],
  ['a large screen', desktop],
] as const)(
  'a new account is created on %s, and is still signed in after a restart',
  async ([, screen]) => {
    const asha = await visitor('asha', screen);
    await asha.sees('Welcome back');
    await asha.signsUp();
    await asha.opensHalu();
    await asha.sees('No chats yet');
  },
);

test('the sign-up form can be filled in by keyboard alone, even if the username is taken', async () => {
  const [other, asha] = await Promise.all([person('asha'), visitor('asha')]);
  const { keyboard } = asha.page;
  await asha.page.getByRole('link', { name: 'Create an account' }).press('Enter');
  await asha.fillsIn('Display name', 'Asha');
  await keyboard.press('Enter');
  // Text goes to whichever field has the focus, so this works only if Enter moves to the next
  // field, and submits after the last one. The email gets a prefix because the other person's own
  // address is in use.
  for (const text of [other.username, `new.${other.email}`, other.password, other.password]) {
    await keyboard.type(text);
    await keyboard.press('Enter');
  }
  await asha.presses('Got it');
  await asha.page.getByText('That username is already taken.').waitFor({ state: 'detached' });
  // Ignore a refused sign-in, by which the app checks whether the taken username is the person's
  // own.
  asha.errors.length = 0;
  // Nothing is clicked first: the focus must have returned to the username, with the cursor at its
  // end.
  await keyboard.type('_2');
  // One Enter for each of username, email, password and repeated password, whose earlier texts
  // must still be there.
  for (let field = 0; field < 4; field++) await keyboard.press('Enter');
  await asha.sees('No chats yet');
});

test('a person without an account can try the demo', async () => {
  const bela = await visitor('bela');
  await bela.presses('Try the demo');
  await bela.sees('Meera Iyer');
});
