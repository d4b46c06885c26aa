import { createContext, type ReactNode, useContext, useEffect } from 'react';
import { StyleSheet, useColorScheme } from 'react-native';
import { resolveLanguage, scriptFor } from '@/i18n/languages';
import { loadScriptFonts, useScriptFontsLoaded } from '@/i18n/scriptFonts';
import { applyLanguage } from '@/i18n/translate';
import { useAppearance } from './appearanceStore';
import { applyCustom } from './customColours';
import { type LegacyColorSet, legacyColors } from './legacyColors';
import { dark, light, type ThemePalette } from './palettes';
import { SPACES_DARK, SPACES_LIGHT, THEME_BY_ID } from './themes';
import { buildType, FONT_SETS, type FontSet, type TypeScale } from './typeScale';

export interface ActiveTheme {
  /** Colours, fonts and text styles. */
  c: ThemePalette;
  f: FontSet;
  type: TypeScale;
  isDark: boolean;
  /** A language code, never "system". */
  language: string;
  /** Identifies palette and fonts. Themes with equal keys look the same. */
  key: string;
}

const ThemeContext = createContext(activeTheme(dark, FONT_SETS.latin, 'en'));

/** The theme that the person chose, in the language that the person chose. */
export function ThemeProvider({ children }: { children: ReactNode }) {
  const scheme = useColorScheme();
  const theme = useAppearance((state) => state.theme);
  const custom = useAppearance((state) => state.custom);
  const language = resolveLanguage(useAppearance((state) => state.language));
  const script = scriptFor(language);
  const hasOwnFonts = useScriptFontsLoaded(script);

  useEffect(() => {
    applyLanguage(language);
    loadScriptFonts(script);
  }, [language, script]);

  const system = scheme === 'light' ? light : dark;
  const palette = applyCustom(THEME_BY_ID.get(theme)?.palette ?? system, custom);
  const fonts = withDisplayFont(FONT_SETS[hasOwnFonts ? script : 'latin'], palette.displayFont);
  return <ThemeContext value={activeTheme(palette, fonts, language)}>{children}</ThemeContext>;
}

/** Shows its children in the colours of spaces, or in those of the theme that `choice` names. */
export function SpacesThemeScope({ children, choice = 'auto' }: SpacesThemeScopeProps) {
  const { f, isDark, language } = useTheme();
  const theme = THEME_BY_ID.get(choice)?.palette;
  const usesDark = choice === 'spaces-dark' || (choice !== 'spaces-light' && isDark);
  const palette = theme ?? (usesDark ? SPACES_DARK : SPACES_LIGHT);
  const fonts = withDisplayFont(
    { ...f, display: f.bold, displayHeavy: f.bold },
    theme?.displayFont,
  );
  const active = activeTheme(palette, fonts, language);
  return <ThemeContext value={{ ...active, key: `${active.key}-sp` }}>{children}</ThemeContext>;
}

interface SpacesThemeScopeProps {
  children: ReactNode;
  /** "auto", "spaces-dark", "spaces-light" or the id of a theme. */
  choice?: string;
}

export const useTheme = (): ActiveTheme => useContext(ThemeContext);

type Styles = Parameters<typeof StyleSheet.create>[0];

/**
 * Call this once, outside of the component. The returned hook builds the styles once for each theme
 * key, so `build` must depend only on its arguments.
 */
export function makeStyles<T extends Styles>(
  build: (c: ThemePalette, type: TypeScale, f: FontSet) => T & Styles,
): () => Readonly<T> {
  const sheets = new Map<string, Readonly<T>>();
  return () => {
    const { key, c, type, f } = useTheme();
    const sheet = sheets.get(key) ?? StyleSheet.create(build(c, type, f));
    sheets.set(key, sheet);
    return sheet;
  };
}

export const useLegacyColors = (): LegacyColorSet => legacyColors(useTheme().c);

function activeTheme(c: ThemePalette, f: FontSet, language: string): ActiveTheme {
  return {
    c,
    f,
    type: buildType(c, f),
    isDark: c.name === 'dark',
    language,
    key: `${c.id}-${f.script}`,
  };
}

/** Display fonts have Latin letters only. */
function withDisplayFont(fonts: FontSet, font?: string): FontSet {
  return font && fonts.script === 'latin' ? { ...fonts, display: font, displayHeavy: font } : fonts;
}
