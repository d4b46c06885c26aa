// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { Appearance } from 'react-native';
import { afterEach, expect, test, vi } from 'vitest';
import { loadFonts } from '@/platform/system/fonts';
import { useAppearance } from './appearanceStore';
import { makeStyles, SpacesThemeScope, ThemeProvider, useTheme } from './ThemeProvider';
import { RETRO_FONT } from './themes';

// The mocked load succeeds at once, so no test reads real font files.
vi.mock('@/platform/system/fonts', () => ({ loadFonts: vi.fn(async () => {}) }));

const { setTheme, setCustom, resetCustom, setLanguage } = useAppearance.getState();
/**
 * The async `act` lets effects and settled promises, such as a font load, finish before the next
 * expectation.
 */
const choose = (choice: () => void) => act(async () => choice());

afterEach(() => {
  // Unmounting comes first, so that resetting the store doesn't re-render a hook that is still
  // mounted.
  cleanup();
  useAppearance.setState(useAppearance.getInitialState());
  vi.mocked(loadFonts).mockClear();
});

test('returning to an earlier theme reuses the styles that were built for it', async () => {
  const build = vi.fn((c) => ({ box: { backgroundColor: c.bg } }));
  const useStyles = makeStyles(build);
  const { result } = renderHook(() => useStyles(), { wrapper: ThemeProvider });

  await choose(() => setTheme('dark'));
  const dark = result.current;
  await choose(() => setTheme('vice'));
  expect(result.current.box).toEqual({ backgroundColor: '#13081F' });
  await choose(() => setCustom({ accent: '#FF3D8B' }));
  await choose(() => resetCustom());
  await choose(() => setTheme('dark'));
  // `toBe` compares identity: an equal but newly built sheet would fail here.
  expect(result.current).toBe(dark);

  const built = build.mock.calls.map(([c]) => c.id);
  // There is one build for each key. Going back from the custom accent to plain "vice", and then
  // to "dark", adds none. The custom id joins the theme, accent, bubble and font with "~"; the
  // bubble is missing because none was chosen.
  expect(built).toEqual(['light', 'dark', 'vice', 'vice~#FF3D8B~~theme']);
});

test('the system theme follows the device, and so does a theme that no longer exists', async () => {
  vi.spyOn(Appearance, 'getColorScheme').mockReturnValueOnce('dark');
  const { result } = renderHook(useTheme, { wrapper: ThemeProvider });
  expect(result.current).toMatchObject({ key: 'dark-latin', isDark: true, language: 'en' });
  // Plain objects inherit a property with this name. The lookup of themes by id must not find it,
  // so that the system palette is used.
  await choose(() => setTheme('constructor'));
  expect(result.current.key).toBe('dark-latin');
});

test('texts change to the fonts of their script once these are loaded', async () => {
  setTheme('vice');
  const { result } = renderHook(useTheme, { wrapper: ThemeProvider });
  expect(result.current.f.display).toBe(RETRO_FONT);

  let arrive = () => {};
  // The promise stays pending until `arrive` is called, which makes the state before the fonts are
  // loaded observable.
  vi.mocked(loadFonts).mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
  await choose(() => setLanguage('hi'));
  // The language changes at once, while the key still names the Latin fonts.
  expect(result.current).toMatchObject({ key: 'vice-latin', language: 'hi' });
  await choose(() => arrive());
  expect(result.current.key).toBe('vice-deva');
  // The retro font is gone, because a theme's display font is applied to the Latin font set only.
  expect(result.current.f.display).toBe('NotoSansDevanagari_700Bold');

  // Marathi is written in the same script as Hindi, so the fonts are already there and the key
  // stays the same.
  await choose(() => setLanguage('mr'));
  expect(result.current).toMatchObject({ key: 'vice-deva', language: 'mr' });
  expect(loadFonts).toHaveBeenCalledOnce();
});

test('texts keep the Latin fonts if the fonts of their script cannot be loaded', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.mocked(loadFonts).mockRejectedValueOnce(new Error('offline'));
  const { result } = renderHook(useTheme, { wrapper: ThemeProvider });
  await choose(() => setLanguage('bn'));
  expect(console.warn).toHaveBeenCalledOnce();
  expect(result.current).toMatchObject({ key: 'light-latin', language: 'bn' });
  // The renders that follow the failure don't start another load.
  expect(loadFonts).toHaveBeenCalledOnce();
});

// With "auto", the scope follows the light theme around it. The custom accent belongs to the outer
// palette, so no key contains a "~" part. The suffix "-sp" keeps styles built inside the scope
// apart from those outside, whose fonts differ.
test.each([
  ['auto', 'spaces-light-latin-sp', 'Geist_700Bold'],
  ['spaces-dark', 'spaces-dark-latin-sp', 'Geist_700Bold'],
  ['vice', 'vice-latin-sp', RETRO_FONT],
])('with the choice "%s", spaces use the theme "%s"', (choice, key, display) => {
  setTheme('light');
  setCustom({ accent: '#FF3D8B' });
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ThemeProvider>
      <SpacesThemeScope choice={choice}>{children}</SpacesThemeScope>
    </ThemeProvider>
  );
  const { result } = renderHook(useTheme, { wrapper });
  expect(result.current.key).toBe(key);
  expect(result.current.f.display).toBe(display);
});
