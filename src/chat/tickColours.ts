import { contrast, mix } from '@/theme/colours';
import type { ThemePalette } from '@/theme/palettes';

/**
 * "Delivered" and "read" have the same icon. They differ in lightness, for people who don't see
 * green.
 */
const LEAST_CONTRAST = 1.7;
const READ_ON_BUBBLE = '#86C09F';

export const bubbleTicks = (c: ThemePalette) =>
  ticks(READ_ON_BUBBLE, mix(c.onMine, c.mine, 0.4), c.mine);
export const listTicks = (c: ThemePalette) => ticks(c.success, c.faint, c.bg);

function ticks(read: string, plain: string, ground: string) {
  const dimmed = Array.from({ length: 40 }, (_, step) => mix(plain, ground, step / 50));
  const delivered = dimmed.find((colour) => contrast(colour, read) >= LEAST_CONTRAST);
  return { read, delivered: delivered ?? plain };
}
