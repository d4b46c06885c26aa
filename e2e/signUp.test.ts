import { test } from 'vitest';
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

test('somebody without an account can look around', async () => {
  const bela = await visitor('bela');
  await bela.presses('Try the demo');
  await bela.sees('Meera Iyer');
});
