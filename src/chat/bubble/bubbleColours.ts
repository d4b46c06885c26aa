/*
 * Gives each sender's name a colour from the palette of the current theme.
 */
import type { ThemePalette } from '@/theme/palettes';

const SENDER_COLOURS = {
  dark: ['#E7BD72', '#86C09F', '#C9A3D9', '#9DBBD6', '#E5A08A'],
  light: ['#8A5F1E', '#2F7350', '#7A4F8C', '#3F5A73', '#A0482E'],
};

/** The same name always has the same colour. */
export function senderColour({ name: mode }: ThemePalette, sender: string): string | undefined {
  // "Ana" gives 65 + 3 = 68, and 68 % 5 = 3 picks the fourth colour. An empty name gives NaN and
  // so undefined.
  const colours = SENDER_COLOURS[mode];
  return colours[(sender.charCodeAt(0) + sender.length) % colours.length];
}
