/*
 * Pins exact results of the colour functions, including a full turn, a grey and the short
 * notation.
 */
import { expect, test } from 'vitest';
import { hueShift, shade } from './tint';

test('shifting the hue keeps saturation and lightness', () => {
  expect(hueShift('#ff0000', 120)).toBe('#00ff00');
  // Blue ends at 255 * 0.7 = 178.5, which rounds to 179, or b3.
  expect(hueShift('#ff0000', -42)).toBe('#ff00b3');
  expect(hueShift('#D6A657', 360)).toBe('#d6a657');
  expect(hueShift('#808080', 77)).toBe('#808080');
});

test('shading mixes in white or black', () => {
  expect(shade('#808080', 0.5)).toBe('#c0c0c0');
  expect(shade('#808080', -0.5)).toBe('#404040');
  expect(shade('#ABC', 0)).toBe('#aabbcc');
});
