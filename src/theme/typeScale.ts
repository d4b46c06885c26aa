/*
 * Turns a palette and the fonts of one script into the text styles of the app. `FONT_SETS`
 * supplies the fonts by script, and `buildType` combines them with three text colours of the
 * palette. Sizes are mostly the same in every script; line height, vertical offset and letter
 * spacing depend on whether the script is Latin.
 */
import type { TextStyle } from 'react-native';
import type { FontScript } from '@/platform/system/fonts';
import type { ThemePalette } from './palettes';

/** The registered font families of one script. */
export interface FontSet {
  /**
   * `buildType` decides by this field, not by the font names, whether to use the Latin measures.
   */
  script: FontScript;
  /** Headings, and the heaviest headings. */
  display: string;
  displayHeavy: string;
  body: string;
  medium: string;
  semibold: string;
  bold: string;
  mono: string;
  monoMedium: string;
}

/**
 * Shared by all scripts. It has to stand above `Fonts` and `FONT_SETS`, which read it while the
 * module loads.
 */
const MONO = { mono: 'GeistMono_400Regular', monoMedium: 'GeistMono_500Medium' };

export const Fonts: FontSet = {
  script: 'latin',
  display: 'BricolageGrotesque_700Bold',
  displayHeavy: 'BricolageGrotesque_800ExtraBold',
  body: 'Geist_400Regular',
  medium: 'Geist_500Medium',
  semibold: 'Geist_600SemiBold',
  bold: 'Geist_700Bold',
  ...MONO,
};

/**
 * The `Record` type makes a script without fonts a compile error. `notoSans` can be called before
 * its place in the code because function declarations are hoisted.
 */
export const FONT_SETS: Readonly<Record<FontScript, FontSet>> = {
  latin: Fonts,
  deva: notoSans('deva', 'NotoSansDevanagari'),
  beng: notoSans('beng', 'NotoSansBengali'),
  taml: notoSans('taml', 'NotoSansTamil'),
  telu: notoSans('telu', 'NotoSansTelugu'),
};

/**
 * Every weight named here must be registered for the family under exactly this name.
 */
function notoSans(script: FontScript, family: string): FontSet {
  return {
    script,
    display: `${family}_700Bold`,
    displayHeavy: `${family}_800ExtraBold`,
    body: `${family}_400Regular`,
    medium: `${family}_500Medium`,
    semibold: `${family}_600SemiBold`,
    bold: `${family}_700Bold`,
    ...MONO,
  };
}

export type TypeScale = ReturnType<typeof buildType>;

/** Returns the text styles for a palette and the fonts of a script. */
export function buildType(palette: ThemePalette, fonts: FontSet) {
  const { text, muted, faint } = palette;
  const isLatin = fonts.script === 'latin';

  // Indian scripts have marks above and below the letters, so they need taller lines and no letter
  // spacing.
  const lineHeight = (size: number, factor: number) =>
    Math.round(size * (isLatin ? factor : Math.max(factor, 1.45)));
  // Their fonts draw letters above the middle of the line, so icons beside them would look too low.
  const top = (size: number) => (isLatin ? 0 : Math.round(size * 0.09));
  // For `h3`, Latin gives 19 × 1.25 = 23.75, rounded to 24, with no offset. Tamil gives 19 × 1.45
  // = 27.55, rounded to 28, and moves the text down by 2.
  const heading = (fontSize: number, factor: number, letterSpacing: number) => ({
    fontFamily: fonts.display,
    fontSize,
    lineHeight: lineHeight(fontSize, factor),
    top: top(fontSize),
    letterSpacing: isLatin ? letterSpacing : 0,
    color: text,
  });
  // Sets no colour, so callers add one. `button` stays without, because its colour depends on the
  // kind of button.
  const plain = (fontFamily: string, fontSize: number, factor: number) => ({
    fontFamily,
    fontSize,
    lineHeight: lineHeight(fontSize, factor),
    top: top(fontSize),
  });

  // `satisfies` checks each style but keeps its exact type, so `TypeScale` knows which properties
  // each one has.
  return {
    hero: heading(40, 1.1, -1.2),
    title: heading(30, 1.15, -0.6),
    h2: heading(24, 1.2, -0.5),
    h3: heading(19, 1.25, -0.3),
    name: { ...plain(fonts.semibold, 16, 1.3), color: text },
    body: { ...plain(fonts.body, 15, 1.42), color: text },
    bodyMuted: { ...plain(fonts.body, 14, 1.45), color: muted },
    label: { ...plain(fonts.medium, 13, 1.35), color: muted },
    caption: { ...plain(fonts.body, 12.5, 1.4), color: muted },
    small: { ...plain(fonts.medium, 11, 1.35), color: faint },
    eyebrow: isLatin
      ? { fontFamily: fonts.mono, fontSize: 11, letterSpacing: 1.1, color: faint }
      : { fontFamily: fonts.semibold, fontSize: 12, lineHeight: 18, color: faint },
    mono: { fontFamily: fonts.mono, fontSize: 15, letterSpacing: 1, color: text },
    button: plain(fonts.semibold, 15, 1.3),
  } satisfies Record<string, TextStyle>;
}
