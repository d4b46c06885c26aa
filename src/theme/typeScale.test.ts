/*
 * Pins the font and line height of each text style for Latin and for Tamil, which stands for the
 * scripts that use the taller lines. The numbers are rounded results of `buildType`, so a changed
 * size or factor has to be changed here too.
 */
import { expect, test } from 'vitest';
import { dark } from './palettes';
import { buildType, FONT_SETS } from './typeScale';

/**
 * Some styles set no line height; `false` stands for that in the expected values.
 */
const sizes = (script: keyof typeof FONT_SETS) =>
  Object.fromEntries(
    Object.entries(buildType(dark, FONT_SETS[script])).map(([name, style]) => [
      name,
      [style.fontFamily, 'lineHeight' in style && style.lineHeight],
    ]),
  );

test('texts in Indian scripts have taller lines and no letter spacing', () => {
  expect(sizes('latin')).toEqual({
    hero: ['BricolageGrotesque_700Bold', 44],
    title: ['BricolageGrotesque_700Bold', 35],
    h2: ['BricolageGrotesque_700Bold', 29],
    h3: ['BricolageGrotesque_700Bold', 24],
    name: ['Geist_600SemiBold', 21],
    body: ['Geist_400Regular', 21],
    bodyMuted: ['Geist_400Regular', 20],
    label: ['Geist_500Medium', 18],
    caption: ['Geist_400Regular', 18],
    small: ['Geist_500Medium', 15],
    eyebrow: ['GeistMono_400Regular', false],
    mono: ['GeistMono_400Regular', false],
    button: ['Geist_600SemiBold', 20],
  });
  // The hero grows from 44 to 40 × 1.45 = 58. `bodyMuted` stays at 20 because its factor is 1.45
  // already, and `mono` keeps its font.
  expect(sizes('taml')).toEqual({
    hero: ['NotoSansTamil_700Bold', 58],
    title: ['NotoSansTamil_700Bold', 44],
    h2: ['NotoSansTamil_700Bold', 35],
    h3: ['NotoSansTamil_700Bold', 28],
    name: ['NotoSansTamil_600SemiBold', 23],
    body: ['NotoSansTamil_400Regular', 22],
    bodyMuted: ['NotoSansTamil_400Regular', 20],
    label: ['NotoSansTamil_500Medium', 19],
    caption: ['NotoSansTamil_400Regular', 18],
    small: ['NotoSansTamil_500Medium', 16],
    eyebrow: ['NotoSansTamil_600SemiBold', 18],
    mono: ['GeistMono_400Regular', false],
    button: ['NotoSansTamil_600SemiBold', 22],
  });
  expect(buildType(dark, FONT_SETS.taml).hero.letterSpacing).toBe(0);
  expect(buildType(dark, FONT_SETS.latin).hero.letterSpacing).toBe(-1.2);
});
