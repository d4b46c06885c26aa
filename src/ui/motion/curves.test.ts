/*
 * Checks both ways in which a spring can end, by sampling its curve.
 */
import { expect, test } from 'vitest';
import { Motion } from '@/theme/tokens';
import { spring } from './curves';

test('a clamped spring stops at its target, and a free spring swings past it', () => {
  const highest = ({ curve }: ReturnType<typeof spring>) =>
    Math.max(...Array.from({ length: 101 }, (_, i) => curve(i / 100)));

  const clamped = spring(Motion.spring);
  expect(clamped.duration).toBe(289);
  expect(clamped.curve(0)).toBe(0);
  expect(clamped.curve(1)).toBeCloseTo(1);
  expect(highest(clamped)).toBeCloseTo(1);

  // Here the decay is 4 and the swing about 16.9 per second, so the first peak is near 1.47.
  const free = spring({ damping: 8, stiffness: 300 });
  expect(highest(free)).toBeGreaterThan(1.3);
  // A free spring is cut off once its swing has shrunk to about 1%, so it ends close to the
  // target, not exactly on it.
  expect(free.curve(1)).toBeCloseTo(1, 1);
});
