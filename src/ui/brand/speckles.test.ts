/*
 * Pins the seeded sequence: another seed or order of draws fails here.
 */
import { expect, test } from 'vitest';
import { SPECKLES } from './speckles';

test('the speckles of the grain are the same on every device', () => {
  expect(SPECKLES).toHaveLength(150);
  expect(SPECKLES[0]).toEqual({ x: 62.4, y: 86.8, radius: 0.51, opacity: 0.42 });
});
