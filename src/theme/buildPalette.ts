/*
 * Derives a complete palette from a small set of seed colours. Some roles are copied from the
 * seed, while others are mixed towards another colour or made transparent, often by amounts that
 * depend on the mode. The roles of the accent have a function of their own, so that they can be
 * recomputed for another accent without building the whole palette.
 */
import { inkOn, mix, rgba } from './colours';
import type { ThemePalette } from './palettes';

export interface PaletteSeed {
  /**
   * Becomes part of the key under which built styles are cached, so two palettes must not share an
   * id.
   */
  id: string;
  mode: 'dark' | 'light';
  /**
   * The colours must be hex, because `mix` and `rgba` read anything else as black.
   */
  bg: string;
  panel: string;
  raised: string;
  field: string;
  text: string;
  muted: string;
  faint: string;
  accent: string;
  /** Colour of accented text, if the accent itself is hard to read on `bg`. */
  accentText?: string;
  mine: string;
  success: string;
  danger: string;
  /**
   * If absent, a dark palette mixes 35% of `mine` into `bg`, and a light one uses a fixed colour.
   */
  stage?: string;
  notice?: string;
  gradient?: readonly string[];
  displayFont?: string;
}

/** Computes a whole palette from a few colours. */
export function build(seed: PaletteSeed): ThemePalette {
  const { mode, bg, panel, text, faint, mine, success, danger, accent } = seed;
  const isDark = mode === 'dark';
  // The light candidate is the theme's own text colour in dark mode and white in light mode; the
  // one with more contrast on `mine` wins.
  const onMine = inkOn(mine, '#14070F', isDark ? text : '#FFFFFF');

  // The order matters for `notice`: the seed's colour is spread after the accent roles and so
  // replaces the derived one.
  return {
    name: mode,
    id: seed.id,
    gradient: seed.gradient,
    displayFont: seed.displayFont,
    bg,
    panel,
    raised: seed.raised,
    field: seed.field,
    text,
    muted: seed.muted,
    faint,
    placeholder: mix(faint, bg, 0.15),
    ...accentRoles(isDark, text, accent, seed.accentText ?? accent),
    ...(seed.notice && { notice: seed.notice }),
    mine,
    onMine,
    mineMeta: rgba(onMine, 0.65),
    theirs: seed.raised,
    success,
    successTint: rgba(success, 0.12),
    successLine: rgba(success, 0.4),
    successInk: isDark ? mix(success, text, 0.35) : mix(success, '#000000', 0.2),
    danger,
    dangerFill: isDark ? mix(danger, '#000000', 0.2) : danger,
    onDanger: '#FFF6F2',
    dangerTint: rgba(danger, 0.12),
    wall: mix(bg, panel, 0.4),
    wallDot: rgba(text, isDark ? 0.06 : 0.07),
    grain: text,
    grainOpacity: isDark ? 0.06 : 0.04,
    line: rgba(text, isDark ? 0.09 : 0.1),
    line2: rgba(text, isDark ? 0.15 : 0.16),
    line3: rgba(text, isDark ? 0.26 : 0.28),
    tint: rgba(text, 0.04),
    tint2: rgba(text, isDark ? 0.08 : 0.07),
    overlay: isDark ? rgba(mix(bg, '#000000', 0.5), 0.74) : 'rgba(20,16,22,0.45)',
    stage: seed.stage ?? (isDark ? mix(bg, mine, 0.35) : '#14231E'),
    onStage: isDark ? text : '#EDE7D9',
    onStageMuted: isDark ? seed.muted : '#D9D2C1',
    black: isDark ? mix(bg, '#000000', 0.6) : '#070808',
    avatarText: '#FFF8F2',
  };
}

/** Computes the colours that depend on the accent. */
export function accentRoles(isDark: boolean, text: string, accent: string, accentText: string) {
  // Fills and tints use the accent itself, but the line uses the readable variant.
  return {
    accent,
    accentHover: mix(accent, '#FFFFFF', 0.18),
    onAccent: inkOn(accent),
    accentText,
    accentTint: rgba(accent, isDark ? 0.12 : 0.14),
    accentTint2: rgba(accent, isDark ? 0.22 : 0.24),
    accentLine: rgba(accentText, 0.4),
    hatch: rgba(accent, 0.05),
    notice: isDark ? mix(accent, text, 0.55) : mix(accent, '#000000', 0.45),
  };
}
