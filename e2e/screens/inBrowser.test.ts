import { expect, test } from 'vitest';
import { desktop, phone } from '../visitor.ts';
import { findBarriers } from './barriers.ts';
import { findEnglish } from './english.ts';
import { inBrowser } from './inBrowser.ts';
import { tour } from './tour.ts';

// The demo's tour has English, and the other colours at each width.
test.for([
  ['a light phone', { ...phone, colorScheme: 'light' }],
  ['a dark wide window', { ...desktop, colorScheme: 'dark' }],
] as const)(
  'on %s every screen shows its data, in Hindi, and can be used without eyes',
  { timeout: 480_000 },
  async ([, screen]) => {
    const asha = await inBrowser('hi', screen);
    const faults = await tour(asha, async (stop) => [
      ...(await findBarriers(asha.page)),
      // The server keeps the entries of a space's log as English sentences.
      ...(stop === 'space-audit' ? [] : await findEnglish(asha.page)),
    ]);
    expect(faults).toEqual([]);
  },
);
