/*
 * Checks, for the dark and light palettes and for the palettes in THEMES, that both tick pairs
 * keep enough contrast.
 */
import { expect, test } from 'vitest';
import { contrast } from '@/theme/colours';
import { dark, light } from '@/theme/palettes';
import { THEMES } from '@/theme/themes';
import { bubbleTicks, listTicks } from './tickColours';

test.each([{ id: 'dark', palette: dark }, { id: 'light', palette: light }, ...THEMES])(
  'in the theme $id, the ticks for "delivered" are visible and differ from those for "read"',
  ({ palette }) => {
    for (const [{ read, delivered }, ground] of [
      [bubbleTicks(palette), palette.mine],
      [listTicks(palette), palette.bg],
    ] as const) {
      expect(contrast(read, delivered)).toBeGreaterThanOrEqual(1.7);
      // Fading towards the ground helps the check above but hurts this one.
      expect(contrast(delivered, ground)).toBeGreaterThan(2.3);
    }
  },
);
