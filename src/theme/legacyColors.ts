/*
 * Spreads a palette into one flat object and adds further names for its colours, so one palette
 * entry can feed several names. A few entries are fixed literals and stay the same whichever
 * palette is passed. The result is a snapshot: `Colors` is computed from `dark` when the module
 * loads and doesn't follow a later change of theme.
 */
import { dark, type ThemePalette } from './palettes';
import { Fonts } from './typeScale';

/**
 * Derived from the returned object, so a name added there is in this type at once.
 */
export type LegacyColorSet = ReturnType<typeof legacyColors>;

/** A palette under the colour names that app lock, privacy, backup, device and story screens use. */
export function legacyColors(palette: ThemePalette) {
  const c = palette;
  // No name added below is also a palette name, so the spread entries keep their values.
  return {
    ...c,
    ink: c.bg,
    background: c.bg,
    textInverse: c.bg,
    cream: c.text,
    textPrimary: c.text,
    brass: c.accent,
    sage: c.success,
    emerald: c.success,
    online: c.success,
    ember: c.danger,
    error: c.danger,
    backgroundSecondary: c.panel,
    surface: c.panel,
    surfaceElevated: c.raised,
    surfaceHighlight: c.field,
    inputBackground: c.field,
    surfaceGlass: 'rgba(25,29,26,0.86)',
    surfaceGlassLight: c.tint,
    accentLight: c.accentHover,
    warning: c.accentHover,
    accentDark: '#B88A3E',
    accentGlow: c.accentLine,
    borderAccent: c.accentLine,
    accentSubtle: c.accentTint,
    glassHighlight: c.accentTint,
    emeraldLight: c.successInk,
    emeraldGlow: c.successLine,
    borderEmerald: c.successLine,
    emeraldSubtle: c.successTint,
    purple: '#9C8BC4',
    purpleLight: '#B8AAD9',
    purpleGlow: 'rgba(156,139,196,0.35)',
    purpleSubtle: 'rgba(156,139,196,0.12)',
    teal: '#7FB5A8',
    offline: c.faint,
    textTertiary: c.faint,
    textSecondary: c.muted,
    textMuted: c.placeholder,
    bubbleSent: c.mine,
    bubbleSentGradientStart: c.mine,
    bubbleSentGradientEnd: '#173D32',
    bubbleReceived: c.theirs,
    bubbleReceivedBorder: c.line,
    border: c.line,
    divider: c.line,
    borderLight: c.line2,
    inputBorder: c.line2,
    glass: 'rgba(18,21,19,0.88)',
    inputFocusBorder: c.accent,
    white: '#FFFFFF',
  };
}

export const Colors = legacyColors(dark);

/**
 * The line heights are factors, while React Native expects points: size 15 with `normal` gives 15
 * × 1.5 = 22.5.
 */
export const Typography = {
  fontSans: Fonts.body,
  sizes: { xs: 11, sm: 13, base: 15, md: 16, lg: 18, xl: 20, '2xl': 24, '3xl': 28, '4xl': 34 },
  weights: { regular: '400', medium: '500', semibold: '600', bold: '700', extrabold: '800' },
  lineHeights: { tight: 1.2, normal: 1.5, relaxed: 1.8 },
} as const;
