import { expect, test } from 'vitest';
import { owner, SMALL, TABLET } from '../android/owner.ts';
import type { Phone } from '../android/phone.ts';
import { type Tourist, tour } from './tour.ts';

/** From every screen, at most this many presses of the back key must leave the app. */
const MOST_BACK_PRESSES = 8;

test.for([
  ['a phone', SMALL],
  ['a tablet', TABLET],
] as const)(
  'on %s, every screen shows its data, and the back key leads out of the app',
  async ([, window]) => {
    const asha = owner('asha', window);
    const tourist = touristOf(asha);
    expect(await tour(tourist, async () => asha.errors.splice(0))).toEqual([]);

    // The router adds these screens by itself, and any web page can link to them.
    for (const address of ['no/such/page', '_sitemap']) {
      await tourist.goesTo(address);
      await expect.poll(() => asha.screen, { message: address }).not.toEqual([]);
    }
  },
);

function touristOf(phone: Phone): Tourist {
  const { handedOut, window } = phone.system;
  return {
    language: 'en',
    isWide: window === TABLET,
    async goesTo(address) {
      await expect.poll(() => phone.screen).not.toEqual([]);
      handedOut.length = 0;
      for (let presses = 0; !handedOut.some(([kind]) => kind === 'left'); presses++) {
        expect(presses, `the way back from ${phone.screen}`).toBeLessThan(MOST_BACK_PRESSES);
        await phone.pressesBack();
      }
      await phone.followsLink(`halu://${address}`);
    },
    sees: (words) => phone.sees(words),
    presses: (name) => phone.presses(name),
    holds: (name) => phone.holds(name),
    fillsIn: (name, text) => phone.fillsIn(name, text),
  };
}
