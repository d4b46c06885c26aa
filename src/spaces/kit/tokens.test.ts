/*
 * Checks `applyFonts` on a few small styles, with one Latin and one other font set.
 */
import { expect, test } from 'vitest';
import { FONT_SETS } from '@/theme/typeScale';
import { applyFonts } from './tokens';

test('font weights select font families; Latin keeps its letter spacing, other scripts get a line height', () => {
  const { latin, taml } = FONT_SETS;
  // At 18, `name` is just below the 19 from which heavy text gets the display family. `code`
  // already has a family and `box` isn't text, so both must stay unchanged.
  const styles = {
    title: { fontSize: 19, fontWeight: '800', letterSpacing: 1 },
    name: { fontSize: 18, fontWeight: '700' },
    plain: { fontSize: 12 },
    code: { fontFamily: latin.mono, fontWeight: '500' },
    box: { padding: 4 },
  } as const;

  // `toEqual` ignores undefined keys, such as the `letterSpacing` that `name` and `plain` end up
  // with.
  expect(applyFonts(styles, latin)).toEqual({
    ...styles,
    title: { fontSize: 19, fontFamily: latin.display, letterSpacing: 1 },
    name: { fontSize: 18, fontFamily: latin.bold },
    plain: { fontSize: 12, fontFamily: latin.body },
  });
  // 19 × 1.4 is 26.6, rounded to 27.
  expect(applyFonts(styles, taml).title).toEqual({
    fontSize: 19,
    lineHeight: 27,
    fontFamily: taml.display,
  });
});
