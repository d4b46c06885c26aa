import type { Locator } from 'playwright-core';
import type { Visitor } from '../visitor.ts';

/** The row of the message that begins with this text, not of a reply that quotes it. */
export const rowOf = ({ page }: Visitor, text: string): Locator =>
  page
    .getByRole('article', { name: new RegExp(`^[^:]*: ${text}(?!\\w)`) })
    .filter({ visible: true });

/** Distance from the top of the window in pixels, measured once the element has stopped moving. */
export const placeOf = (thing: Locator): Promise<number> =>
  thing.evaluate(async (element) => {
    let [top, stillFrames] = [Number.NaN, 0];
    while (stillFrames < 10) {
      await new Promise(requestAnimationFrame);
      const now = Math.round(element.getBoundingClientRect().top);
      stillFrames = now === top ? stillFrames + 1 : 0;
      top = now;
    }
    return top;
  });

/** Scrolls up to the oldest loaded message with the mouse wheel. */
export async function scrollsUp({ page }: Visitor): Promise<void> {
  await page
    .getByRole('region')
    .filter({ has: page.getByRole('article'), visible: true })
    .hover();
  await page.mouse.wheel(0, -100_000);
}
