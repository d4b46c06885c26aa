import { expect, test } from 'vitest';
import { desktop, phone } from '../visitor.ts';
import { findBarriers } from './barriers.ts';
import { findEnglish } from './english.ts';
import { inBrowser } from './inBrowser.ts';
import { tour } from './tour.ts';

/**
 * Stops with English content: a Space's log is stored as text, and directories list other tests'
 * data.
 */
const ENGLISH_FROM_THE_SERVER = ['space-audit', 'bots', 'space-discover', 'space-invite'];

// The tour of the demo covers English, and the other colour scheme for each screen size.
test.for([
  ['a light phone', { ...phone, colorScheme: 'light' }],
  ['a dark wide window', { ...desktop, colorScheme: 'dark' }],
] as const)(
  'on %s, every screen shows its data in Hindi and is accessible',
  { timeout: 480_000 },
  async ([, screen]) => {
    const asha = await inBrowser('hi', screen);
    const faults = await tour(asha, async (stop) => [
      ...(await findBarriers(asha.page)),
      ...(ENGLISH_FROM_THE_SERVER.includes(stop) ? [] : await findEnglish(asha.page)),
    ]);
    expect(faults).toEqual([]);
  },
);
