import type { TextStyle } from 'react-native';
import { readableOn } from '@/theme/colours';
import type { ThemePalette } from '@/theme/palettes';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import type { FontSet } from '@/theme/typeScale';
import type { PresenceStatus } from '../model/space';

export type SpacesTokens = ReturnType<typeof tokens>;

/** A palette under the names that the screens of spaces use. */
export function tokens(c: ThemePalette, font: FontSet) {
  return {
    /**
     * Backgrounds from the lowest surface up: rail and inputs, sidebar, main pane, and cards on
     * that pane.
     */
    bg0: deepest(c),
    bg1: c.panel,
    bg2: c.bg,
    bg3: c.raised,
    card: c.raised,
    header: c.id.startsWith('spaces') ? c.bg : c.panel,
    hover: c.tint,
    active: c.accentTint,
    activeBorder: c.accentLine,
    accent: c.accent,
    accentLight: c.accentText,
    accentDark: c.accentHover,
    onAccent: c.onAccent,
    mine: c.mine,
    onMine: c.onMine,
    text: c.text,
    text2: c.muted,
    text3: c.faint,
    border: c.line,
    borderLight: c.line2,
    danger: c.danger,
    dangerFill: c.dangerFill,
    onDanger: c.onDanger,
    dangerTint: c.dangerTint,
    success: c.success,
    successLight: c.successInk,
    successTint: c.successTint,
    successLine: c.successLine,
    warning: c.accentText,
    mention: c.accentTint,
    mentionBar: c.accent,
    overlay: c.overlay,
    stage: c.stage,
    onStage: c.onStage,
    field: c.field,
    font,
    isDark: c.name === 'dark',
  };
}

function deepest({ id, name, black, field }: ThemePalette): string {
  if (id.startsWith('spaces-dark')) return '#18191C';
  if (id.startsWith('spaces-light')) return '#E3E5E8';
  return name === 'dark' ? black : field;
}

const tokensByKey = new Map<string, SpacesTokens>();

/** Returns the same object as long as the theme looks the same. */
export function useS(): SpacesTokens {
  const { key, c, f } = useTheme();
  return tokensFor(key, c, f);
}

function tokensFor(key: string, c: ThemePalette, font: FontSet): SpacesTokens {
  const known = tokensByKey.get(key) ?? tokens(c, font);
  tokensByKey.set(key, known);
  return known;
}

type Styles = Record<string, TextStyle>;

/** Call it once next to a component. It turns font weights into font families, see `applyFonts`. */
export const spacesStyles = <T extends Styles>(build: (S: SpacesTokens) => T & Styles) =>
  makeStyles<T>((c, _type, font) => applyFonts(build(tokens(c, font)), font));

/**
 * Each font weight is a font family of its own. Styles that already have a family, or that are not
 * for text, stay unchanged.
 */
export function applyFonts<T extends Styles>(styles: T, font: FontSet): T {
  const entries = Object.entries(styles).map(([name, style]) => [name, withFont(style, font)]);
  return Object.fromEntries(entries);
}

function withFont(style: TextStyle, font: FontSet): TextStyle {
  const { fontWeight, letterSpacing, ...rest } = style;
  const { fontFamily, fontSize = 0 } = rest;
  if (fontFamily || !(fontSize || fontWeight)) return style;
  const weight = Number(fontWeight ?? 400);
  return {
    // With the fonts' own line height, marks above and below the lines of other scripts would
    // touch.
    ...(font.script !== 'latin' && fontSize > 0 && { lineHeight: Math.round(fontSize * 1.4) }),
    ...rest,
    fontFamily: weight >= 700 && fontSize >= 19 ? font.display : familyOf(font, weight),
    // Letter spacing would separate the joined letters of other scripts.
    ...(font.script === 'latin' && { letterSpacing }),
  };
}

/** For a style that is not made by `spacesStyles`. */
export const fontFor = ({ font }: SpacesTokens, weight = '400') => ({
  fontFamily: familyOf(font, Number(weight)),
});

function familyOf(font: FontSet, weight: number): string {
  if (weight >= 700) return font.bold;
  if (weight === 600) return font.semibold;
  return weight === 500 ? font.medium : font.body;
}

/**
 * Makes a role's colour readable in the current theme. Checks it on the background of fields, which
 * has the least contrast with text.
 */
export const roleInk = (S: SpacesTokens, color: string | undefined): string | undefined =>
  color && readableOn(S.field, color);

export function useStatusColors(): Record<PresenceStatus, string> {
  const S = useS();
  return { online: S.success, idle: '#F0B232', dnd: S.danger, offline: S.text3 };
}

/** The shadow of floating panels. */
export const glass = { lift: { boxShadow: '0 8px 18px rgba(0,0,0,0.22)' } };
