import { test } from 'vitest';
import { visitor } from './visitor.ts';

test('Halu runs in one tab, and goes on in another when asked there or when the first is closed', async () => {
  const asha = await visitor('asha');
  await asha.signsUp();
  const first = asha.page;
  const second = await first.context().newPage();
  await second.goto(first.url());

  asha.page = second;
  await asha.sees('Halu is open in another tab');
  await asha.presses('Use Halu here');
  await asha.sees('No chats yet');

  asha.page = first;
  await asha.sees('Halu is open in another tab');
  await second.close();
  await asha.sees('No chats yet');
});
