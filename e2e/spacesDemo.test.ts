import { expect, test } from 'vitest';
import { untilFetchedAhead } from './firstScreen.ts';
import { visitor } from './visitor.ts';

const KEY = 'halu_spaces_demo_v2.demo-user';

test('spaces start with the account, not before, and the demo keeps its own', async () => {
  const asha = await visitor('asha');
  const stored = () => asha.page.evaluate((key) => localStorage.getItem(key), KEY);
  // Their code comes while the person types, and does nothing by itself.
  await untilFetchedAhead(asha.page);
  expect(await stored()).toBeNull();
  await asha.presses('Try the demo');
  await expect.poll(stored).toContain('Halu Community');
});
