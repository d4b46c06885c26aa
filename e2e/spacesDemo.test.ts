import { expect, test } from 'vitest';
import { visitor } from './visitor.ts';

const KEY = 'halu_spaces_demo_v2.demo-user';

test('spaces start with the account, not before, and the demo keeps its own', async () => {
  const asha = await visitor('asha');
  const stored = () => asha.page.evaluate((key) => localStorage.getItem(key), KEY);
  const hasLoadedSpaces = () =>
    asha.page.evaluate(async () => {
      const scripts = [...document.scripts].filter(({ src }) => src);
      const texts = await Promise.all(scripts.map(async ({ src }) => (await fetch(src)).text()));
      const fetched = performance.getEntriesByType('resource').map(({ name }) => name);
      return [...texts, ...fetched].some((text) =>
        /halu_spaces_ui|startSpaces-\w+\.js$/.test(text),
      );
    });
  await asha.sees('Try the demo');
  expect(await hasLoadedSpaces()).toBe(false);

  await asha.presses('Try the demo');
  await expect.poll(stored).toContain('Halu Community');
  expect(await hasLoadedSpaces()).toBe(true);
});
