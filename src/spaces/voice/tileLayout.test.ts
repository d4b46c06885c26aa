/*
 * Checks tileLayout's choice of columns, its 640 cap and its 160 floor.
 */
import { expect, test } from 'vitest';
import { tileLayout } from './tileLayout';

// In the last case one and two columns both reach 640, and the smaller number wins.
test.each([
  [800, 500, 1, { columns: 1, width: 640, height: 360 }],
  [800, 500, 2, { columns: 1, width: 437, height: 246 }],
  [800, 500, 3, { columns: 2, width: 396, height: 222 }],
  [368, 528, 5, { columns: 2, width: 180, height: 101 }],
  [368, 528, 12, { columns: 1, width: 160, height: 90 }],
  [3000, 2000, 2, { columns: 1, width: 640, height: 360 }],
])(
  'an area of %i by %i has the largest tiles that fit for %i people',
  (width, height, count, layout) => {
    expect(tileLayout(count, { width, height })).toEqual(layout);
  },
);
