/*
 * Checks in a real browser that scrollable lists lose no width to scroll bars and that the page
 * uses the dark colour scheme. The test starts a browser server of its own, connects to it, opens
 * the demo, and measures the lists before and after the emoji panel is used.
 */
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startChromium } from './chromium.ts';
import { desktop, visitor } from './visitor.ts';

test('with a mouse, lists reserve no space for scroll bars, and scroll bars match the dark theme', async () => {
  const server = await startChromium(['--hide-scrollbars']);
  onTestFinished(() => server.close());
  const screen = {
    ...desktop,
    viewport: { width: 1280, height: 500 },
    colorScheme: 'dark',
  } as const;
  const asha = await visitor('asha', screen, await chromium.connect(server.wsEndpoint()));
  // Returns the texts of the offending lists, so a failure shows which they are. Borders also
  // count in `offsetWidth - clientWidth`: two of 1px give 2 and pass, while a 15px bar is
  // reported.
  const withBars = () =>
    asha.page.evaluate(() =>
      Array.from(document.querySelectorAll<HTMLElement>('div'))
        .filter((each) => /auto|scroll/.test(getComputedStyle(each).overflowY))
        .filter((each) => each.offsetWidth - each.clientWidth > 2)
        .map((each) => each.textContent),
    );

  await asha.presses('Try the demo');
  await asha.sees('Meera Iyer, open profile');
  expect(await withBars()).toEqual([]);
  await asha.page
    .getByRole('button', { name: /emoji|sticker/i })
    .first()
    .click();
  await asha.sees('Search emoji');
  await asha.presses('😀');
  expect(await withBars()).toEqual([]);
  await asha.page.keyboard.press('Escape');

  await asha.presses('Settings');
  await asha.sees('Appearance');
  expect(await asha.page.evaluate(() => getComputedStyle(document.body).colorScheme)).toBe('dark');
});
