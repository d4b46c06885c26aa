import { test } from 'vitest';
import { desktop, visitor } from './visitor.ts';

test('emoji and stickers can be chosen by touch, and emoji also by keyboard', async () => {
  const [asha, bela] = [await visitor('asha'), await visitor('bela', desktop)];
  await asha.signsUp();
  await bela.signsUp();
  await asha.findsAndOpens(bela);
  await asha.presses('Emoji, stickers and more');
  await asha.presses('😃');
  await asha.presses('People');
  await asha.presses('👋');
  await asha.page.keyboard.press('Escape');
  await asha.presses('Send');
  await bela.sees('😃👋');

  const { keyboard } = bela.page;
  await keyboard.type('one ');
  await bela.presses('Emoji, stickers and more');
  await bela.fillsIn('Search emoji', 'mango');
  // Wait for the result, because the emoji data is fetched when the panel is first opened.
  await bela.page.getByRole('button', { name: '🥭', exact: true }).waitFor();
  await keyboard.press('Enter');
  await keyboard.press('Enter');
  await keyboard.press('Escape');
  await bela.page.waitForFunction(() => document.activeElement?.ariaLabel === 'Message');
  await keyboard.press('Enter');
  await asha.sees('one 🥭');

  await bela.presses('Emoji, stickers and more');
  await bela.presses('Stickers');
  await bela.presses('Halu Faces');
  await bela.presses('Sticker 😎');
  await asha.sees('Sticker 😎');
  await asha.presses('Emoji, stickers and more');
  await asha.presses('GIF');
  await asha.sees('GIF search isn’t set up');
});
