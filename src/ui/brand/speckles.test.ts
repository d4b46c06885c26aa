import { expect, test } from 'vitest';
import { SPECKLES } from './speckles';

test('the grain is the same everywhere', () => {
  expect(SPECKLES).toHaveLength(150);
  expect(SPECKLES[0]).toEqual({ x: 62.4, y: 86.8, radius: 0.51, opacity: 0.42 });
});
