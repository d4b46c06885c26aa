/*
 * Holds the list of themes and builds the lookup by id from it, so a theme added to `THEMES` can
 * be found without further steps. Two entries use palettes written out in full; the others give
 * `build` a few colours when the module loads, and it works out the rest. Ids of retired themes
 * aren't in `THEME_BY_ID`, so a stored id has to go through `RETIRED_THEMES` to reach its
 * replacement. The two palettes for spaces stand outside the list and can't be found by id.
 */
import { build } from './buildPalette';
import { dark, light, type ThemePalette } from './palettes';

export interface ThemeDefinition {
  /**
   * The key in `THEME_BY_ID`. Of two themes with the same id, the map would keep only the later
   * one.
   */
  id: string;
  label: string;
  tagline: string;
  /**
   * Left out, not set to false, for themes that aren't new.
   */
  isNew?: true;
  palette: ThemePalette;
}

/**
 * React Native finds a font by its registered name, so the two must match exactly.
 */
export const RETRO_FONT = 'Righteous_400Regular';

export const VICE_GRADIENT = ['#FFB547', '#FF6A5C', '#FF3D8B', '#B03BD6', '#4B2BCF'] as const;

/** The themes to choose from, in the order in which screens list them. */
export const THEMES: readonly ThemeDefinition[] = [
  {
    id: 'dark',
    label: 'Ink & Brass',
    tagline: 'Deep green ink, warm brass',
    palette: dark,
  },
  {
    id: 'light',
    label: 'Paper',
    tagline: 'Bright, warm and easy on the eyes by day',
    palette: light,
  },
  {
    id: 'vice',
    label: 'Vice Nights',
    tagline: 'Neon pink, sunset orange, retro type',
    isNew: true,
    palette: build({
      id: 'vice',
      mode: 'dark',
      bg: '#13081F',
      panel: '#1B0C2C',
      raised: '#261339',
      field: '#331A4B',
      text: '#FFF0F7',
      muted: '#CDAAD9',
      faint: '#A084B3',
      accent: '#FF3D8B',
      accentText: '#FF74AE',
      mine: '#7E1D66',
      success: '#2FE6CB',
      danger: '#FF6247',
      stage: '#1F0B36',
      notice: '#FFC2DD',
      gradient: VICE_GRADIENT,
      displayFont: RETRO_FONT,
    }),
  },
  {
    id: 'midnight',
    label: 'Midnight',
    tagline: 'True black for OLED with an ice-blue glow',
    palette: build({
      id: 'midnight',
      mode: 'dark',
      bg: '#000000',
      panel: '#0A0A0D',
      raised: '#141419',
      field: '#1E1E25',
      text: '#F1F3F8',
      muted: '#A4A9B6',
      faint: '#7F8492',
      accent: '#8DB6FF',
      mine: '#1D2B4A',
      success: '#6FD6A9',
      danger: '#FF6B6B',
      gradient: ['#8DB6FF', '#B9A4FF', '#F0B8FF'],
    }),
  },
];

/** A `Map`, so that a stored or received name such as "constructor" finds nothing. */
export const THEME_BY_ID: ReadonlyMap<string, ThemeDefinition> = new Map(
  THEMES.map((theme) => [theme.id, theme]),
);

/** The replacement for each theme that no longer exists, by id. */
export const RETIRED_THEMES: ReadonlyMap<string, string> = new Map([
  ['oceanDrive', 'light'],
  ['sakura', 'light'],
  ['aurora', 'midnight'],
  ['ember', 'dark'],
]);

/**
 * The id has to differ from those in `THEMES` too, because styles are cached by it.
 */
export const SPACES_DARK = build({
  id: 'spaces-dark',
  mode: 'dark',
  bg: '#25262B',
  panel: '#1F2024',
  raised: '#2E3036',
  field: '#383A41',
  text: '#ECEDF1',
  muted: '#B5B8C1',
  faint: '#8B8F99',
  accent: '#7266F2',
  accentText: '#A49CFF',
  mine: '#3A3F8F',
  success: '#3CB878',
  danger: '#F04F63',
  stage: '#18191C',
});

/**
 * Own bubbles share the accent colour here. `accentText` is a darker shade, since it is read as
 * text on the white `bg`.
 */
export const SPACES_LIGHT = build({
  id: 'spaces-light',
  mode: 'light',
  bg: '#FFFFFF',
  panel: '#F2F3F5',
  raised: '#EBECEF',
  field: '#E1E3E7',
  text: '#1E2025',
  muted: '#4F535D',
  faint: '#6C717C',
  accent: '#5B4FE0',
  accentText: '#4B3FD0',
  mine: '#5B4FE0',
  success: '#23935A',
  danger: '#D93A4E',
});
