/*
 * Checks the parsing, mixing and contrast of colours against known values.
 */
import { expect, test } from 'vitest';
import { contrast, inkOn, mix, readableOn, rgba } from './colours';

test('colours are read in every format, and mixing them rounds halves up', () => {
  expect(mix('#ABC', '#000', 0)).toBe('#aabbcc');
  // Halving 0x13 gives 9.5, which becomes 10 (0a), and 0x1F gives 15.5, which becomes 16 (10).
  expect(mix('#13081F', '#000000', 0.5)).toBe('#0a0410');
  // A share of 2 would reach 510 for each channel, which is clamped to 255.
  expect(mix('#000000', '#FFFFFF', 2)).toBe('#ffffff');
  // Surrounding space and the alpha digits are ignored.
  expect(rgba(' #D6A657FF', 0.4)).toBe('rgba(214,166,87,0.4)');
  expect(rgba('zz', 0.5)).toBe('rgba(0,0,0,0.5)');
});

test('text gets the colour with the higher contrast', () => {
  expect(contrast('#FFFFFF', '#000000')).toBeCloseTo(21);
  expect(contrast('#000000', '#FFFFFF')).toBeCloseTo(21);
  expect(contrast('#D6A657', '#D6A657')).toBe(1);
  expect(inkOn('#D6A657')).toBe('#14070F');
  expect(inkOn('#B03BD6')).toBe('#FFFFFF');
});

test('a colour is changed only as far as text in it needs more contrast', () => {
  expect(readableOn('#25262B', '#D6A657')).toBe('#D6A657');
  // With precision 0, results less than 0.5 away from 4.8 pass.
  for (const ground of ['#FFFFFF', '#25262B', '#777777'])
    expect(contrast(readableOn(ground, ground), ground)).toBeCloseTo(4.8, 0);
});
