import { test } from 'vitest';
import { person } from '../test/person.ts';
import { desktop, phone, visitor } from './visitor.ts';

test.for([
  ['a phone', phone],
  ['a large screen', desktop],
] as const)('a newcomer gets in on %s, and is still in after a restart', async ([, screen]) => {
  const asha = await visitor('asha', screen);
  await asha.sees('Welcome back');
  await asha.signsUp();
  await asha.opensHalu();
  await asha.sees('No chats yet');
});

test('the form is filled in without touching it, also after a taken username', async () => {
  const [other, asha] = await Promise.all([person('asha'), visitor('asha')]);
  const { keyboard } = asha.page;
  await asha.page.getByRole('link', { name: 'Create an account' }).press('Enter');
  await asha.fillsIn('Display name', 'Asha');
  await keyboard.press('Enter');
  for (const text of [other.username, `new.${other.email}`, other.password, other.password]) {
    await keyboard.type(text);
    await keyboard.press('Enter');
  }
  await asha.presses('Got it');
  await asha.page.getByText('That username is already taken.').waitFor({ state: 'detached' });
  // That the name is not their own is found out by a sign-in, which is refused.
  asha.errors.length = 0;
  await keyboard.type('_2');
  for (let field = 0; field < 4; field++) await keyboard.press('Enter');
  await asha.sees('No chats yet');
});

test('somebody without an account can look around', async () => {
  const bela = await visitor('bela');
  await bela.presses('Try the demo');
  await bela.sees('Meera Iyer');
});
