import type { Locator } from 'playwright-core';

/** Sends real touch events, so that a test can hold and slide a finger on this element. */
export async function fingerOn(thing: Locator) {
  const page = thing.page();
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number, y = 0) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: x === undefined ? [] : [{ x, y }],
    });
  let [x, y] = [0, 0];
  return {
    async presses() {
      const box = await thing.boundingBox();
      if (!box) throw new Error(`There is no ${thing}`);
      [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
      await touch('touchStart', x, y);
    },
    async slides(dx: number, dy: number) {
      for (const share of [0.3, 0.6, 1]) await touch('touchMove', x + dx * share, y + dy * share);
      await touch('touchEnd');
    },
    letsGo: () => touch('touchEnd'),
  };
}
