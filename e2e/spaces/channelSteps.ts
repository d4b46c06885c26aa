import type { Locator } from 'playwright-core';
import type { Visitor } from '../visitor.ts';

/** The row of the message that begins with this text, not of a reply that quotes it. */
export const rowOf = ({ page }: Visitor, text: string): Locator =>
  page
    .getByRole('article', { name: new RegExp(`^[^:]*: ${text}(?!\\w)`) })
    .filter({ visible: true });

/** From the top of the window, once the list has come to rest. */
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

/** With the wheel, to the oldest message that is loaded. */
export async function scrollsUp({ page }: Visitor): Promise<void> {
  await page
    .getByRole('region')
    .filter({ has: page.getByRole('article'), visible: true })
    .hover();
  await page.mouse.wheel(0, -100_000);
}
