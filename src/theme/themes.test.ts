/*
 * Checks palettes in three ways: sample colours that `build` works out, the contrast of text in
 * each theme, and the changes that `applyCustom` makes. Expected colours are written out, so a
 * change to the colour arithmetic shows up here even if the result is still readable.
 */
import { expect, test } from 'vitest';
import { contrast } from './colours';
import { applyCustom, BUBBLE_SWATCHES, DEFAULT_CUSTOM } from './customColours';
import { dark, light } from './palettes';
import { RETRO_FONT, SPACES_DARK, SPACES_LIGHT, THEME_BY_ID, THEMES } from './themes';

const vice = THEME_BY_ID.get('vice')?.palette;
const midnight = THEME_BY_ID.get('midnight')?.palette;

test('the whole palette of a theme is computed from a few colours', () => {
  expect(vice).toMatchObject({
    accentHover: '#ff60a0',
    onAccent: '#14070F',
    accentLine: 'rgba(255,116,174,0.4)',
    onMine: '#FFF0F7',
    wall: '#160a24',
    black: '#08030c',
    placeholder: '#8b719d',
    overlay: 'rgba(10,4,16,0.74)',
    notice: '#FFC2DD',
    stage: '#1F0B36',
  });
  // `midnight` passes neither `stage` nor `notice` to `build`, so both values are computed.
  expect(midnight).toMatchObject({ stage: '#0a0f1a', notice: '#c4d8fb' });
  expect(SPACES_DARK.dangerFill).toBe('#c03f4f');
  expect(SPACES_LIGHT).toMatchObject({
    onAccent: '#FFFFFF',
    onMine: '#FFFFFF',
    successInk: '#1c7648',
    overlay: 'rgba(20,16,22,0.45)',
  });
});

// The two palettes for spaces are added by hand because `THEMES` doesn't contain them.
test.each([...THEMES.map((theme) => theme.palette), SPACES_DARK, SPACES_LIGHT])(
  'texts have enough contrast in the theme $id',
  (c) => {
    const pairs = [
      ...[c.bg, c.panel, c.raised, c.field, c.wall, c.theirs].map((fill) => [c.text, fill]),
      ...[c.bg, c.panel, c.raised, c.field, c.wall].map((fill) => [c.muted, fill]),
      ...[c.faint, c.accentText, c.notice, c.successInk].map((ink) => [ink, c.bg]),
      [c.onAccent, c.accent],
      [c.onMine, c.mine],
      [c.onStage, c.stage],
      [c.onStageMuted, c.stage],
    ] as [string, string][];
    // 4.5 is the WCAG AA minimum for normal text. Comparing the failing pairs with an empty list
    // makes a failure print the colours at fault.
    expect(pairs.filter(([ink, fill]) => contrast(ink, fill) < 4.5)).toEqual([]);
  },
);

// A plain object would find "constructor" through its prototype. "sakura" is a retired id, which
// only `RETIRED_THEMES` knows.
test('unknown names such as "constructor" find no theme', () => {
  for (const id of ['system', 'sakura', 'constructor', '__proto__'])
    expect(THEME_BY_ID.get(id)).toBeUndefined();
});

test('without custom colours, the palette of the theme is used unchanged', () => {
  // `toBe` demands the same object, not an equal copy.
  expect(applyCustom(dark, DEFAULT_CUSTOM)).toBe(dark);
});

// The same red is darkened for the light background, lightened for the dark one, and the third
// colour is kept as it is.
test.each([
  ['#C2412D', light, '#7e2a1d'],
  ['#C2412D', dark, '#d78477'],
  ['#E5306E', dark, '#E5306E'],
])('text in the custom accent colour %s is readable', (accent, palette, accentText) => {
  const custom = applyCustom(palette, { ...DEFAULT_CUSTOM, accent });
  // Styles are cached by id, so the id has to contain the choices, as in "light~#C2412D~~theme".
  // Only `accentText` is adapted; `accent` stays as chosen.
  expect(custom).toMatchObject({ id: `${palette.id}~${accent}~~theme`, accent, accentText });
  expect(custom.mine).toBe(palette.mine);
});

test('bubbles in a custom colour have white text, also in dark themes', () => {
  for (const bubble of BUBBLE_SWATCHES)
    expect(applyCustom(dark, { ...DEFAULT_CUSTOM, bubble })).toMatchObject({
      mine: bubble,
      onMine: '#FFFFFF',
      mineMeta: 'rgba(255,255,255,0.65)',
      stage: dark.stage,
    });
});

test('the heading font can be the plain one or the retro one in every theme', () => {
  if (!vice) throw new Error('no vice theme');
  // `vice` brings the retro font itself, so "classic" has to remove it, whereas `dark` has no
  // heading font and "retro" has to add one.
  const classic = applyCustom(vice, { ...DEFAULT_CUSTOM, font: 'classic' });
  expect(classic).toMatchObject({ id: 'vice~~~classic', displayFont: undefined });
  expect(applyCustom(dark, { ...DEFAULT_CUSTOM, font: 'retro' }).displayFont).toBe(RETRO_FONT);
});
