/*
 * Lays a person's own accent, bubble colour and heading font over the palette of a theme. Each
 * choice overrides only the roles that depend on it, and the others keep the theme's values. The
 * contrast helpers pick matching text colours for the accent and the bubble.
 */
import { accentRoles } from './buildPalette';
import { contrast, inkOn, mix, rgba } from './colours';
import type { ThemePalette } from './palettes';
import { RETRO_FONT } from './themes';

/** The person's own colours and heading font. Null and "theme" keep those of the theme. */
export interface AppearanceCustom {
  accent: string | null;
  bubble: string | null;
  font: 'theme' | 'classic' | 'retro';
}

export const DEFAULT_CUSTOM: AppearanceCustom = { accent: null, bubble: null, font: 'theme' };

export const ACCENT_SWATCHES = [
  '#D6A657',
  '#FF3D8B',
  '#FF7A2F',
  '#FFB547',
  '#2FE6CB',
  '#4DE3A3',
  '#36B9E8',
  '#8DB6FF',
  '#8E6CF0',
  '#B03BD6',
  '#E5306E',
  '#C2412D',
] as const;

export const BUBBLE_SWATCHES = [
  '#1F4E40',
  '#7E1D66',
  '#0C857E',
  '#1D2B4A',
  '#2C3272',
  '#6B2418',
  '#7A3A5D',
  '#4B2BCF',
  '#3A3F47',
  '#8A5F1E',
] as const;

export function isCustomised({ accent, bubble, font }: AppearanceCustom): boolean {
  return Boolean(accent || bubble) || font !== 'theme';
}

/** Returns a new palette with its own id, or `palette` itself if nothing is customised. */
export function applyCustom(palette: ThemePalette, custom: AppearanceCustom): ThemePalette {
  // Keeping the same id lets the styles already built for the plain theme be reused.
  if (!isCustomised(custom)) return palette;
  const { accent, bubble, font } = custom;
  return {
    ...palette,
    id: `${palette.id}~${accent ?? ''}~${bubble ?? ''}~${font}`,
    ...(accent && withAccent(palette, accent)),
    ...(bubble && withBubble(bubble)),
    ...(font !== 'theme' && { displayFont: font === 'retro' ? RETRO_FONT : undefined }),
  };
}

function withAccent({ name, bg, text }: ThemePalette, accent: string) {
  const isDark = name === 'dark';
  // An accent with a contrast below 4.5 on the background still fills areas unchanged. Only its
  // text variant moves 35% towards white in a dark theme or black in a light one.
  const accentText =
    contrast(accent, bg) >= 4.5 ? accent : mix(accent, isDark ? '#FFFFFF' : '#000000', 0.35);
  return accentRoles(isDark, text, accent, accentText);
}

function withBubble(mine: string) {
  // The light ink is white in both modes here, whereas `build` uses the theme's text colour in
  // dark mode.
  const onMine = inkOn(mine);
  return { mine, onMine, mineMeta: rgba(onMine, 0.65) };
}
