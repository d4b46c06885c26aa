/*
 * Checks how the appearance choices are read from the device, written back and exchanged with the
 * account. The store lives as long as the module, so its state and the sync callback are reset
 * after each test. A restart is imitated by storing a raw record and rehydrating.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { applyAccountTheme, setThemeSync, useAppearance } from './appearanceStore';
import { DEFAULT_CUSTOM } from './customColours';

const choices = () => useAppearance.getState();

async function restartWith(record: string) {
  // Without this, a flag left over from an earlier load could satisfy the expectation.
  useAppearance.setState({ hydrated: false });
  thisDevice.values.set('halu-appearance', record);
  await useAppearance.persist.rehydrate();
}

afterEach(() => {
  // The callback is kept outside the store's state, so resetting the state doesn't remove it.
  setThemeSync(null);
  useAppearance.setState(useAppearance.getInitialState());
});

// Retired ids are replaced by their successors. An unknown id is kept as it is; the provider falls
// back to the system theme for it.
test.each([
  ['sakura', 'light'],
  ['oceanDrive', 'light'],
  ['aurora', 'midnight'],
  ['ember', 'dark'],
  ['constructor', 'constructor'],
])('the stored theme "%s" is loaded as "%s"', async (stored, theme) => {
  // The record lacks the language, the sounds and parts of `custom`, which the merge fills in from
  // the defaults.
  await restartWith(JSON.stringify({ state: { theme: stored, custom: { accent: '#FF3D8B' } } }));
  expect(choices()).toMatchObject({
    hydrated: true,
    theme,
    custom: { accent: '#FF3D8B', bubble: null, font: 'theme' },
    language: 'system',
    uiSounds: true,
  });
});

test('the app opens with the default choices if the stored record is unreadable', async () => {
  // The JSON is cut off, so parsing fails and the error handler sets `hydrated`.
  await restartWith('{"state":');
  expect(choices()).toMatchObject({ hydrated: true, theme: 'system', custom: DEFAULT_CUSTOM });
});

test('only the choices are stored, without the rest of the state', () => {
  choices().setLanguage('hi');
  expect(JSON.parse(thisDevice.values.get('halu-appearance') ?? '').state).toEqual({
    theme: 'system',
    custom: DEFAULT_CUSTOM,
    language: 'hi',
    uiSounds: true,
  });
});

test('the theme of the account is applied, and a newly chosen theme is sent to the account', () => {
  const sync = vi.fn();
  setThemeSync(sync);
  applyAccountTheme('aurora');
  expect(choices().theme).toBe('midnight');
  for (const value of ['no theme', '__proto__', 5, undefined]) applyAccountTheme(value);
  expect(choices().theme).toBe('midnight');
  // A theme from the account bypasses `setTheme`, so it isn't echoed back.
  expect(sync).not.toHaveBeenCalled();

  choices().setTheme('vice');
  expect(sync.mock.calls).toEqual([['vice']]);
  setThemeSync(null);
  choices().setTheme('dark');
  expect(sync).toHaveBeenCalledOnce();
});

test('custom colours are changed one at a time and reset together', () => {
  choices().setCustom({ bubble: '#1D2B4A' });
  choices().setCustom({ accent: '#FF3D8B' });
  expect(choices().custom).toEqual({ accent: '#FF3D8B', bubble: '#1D2B4A', font: 'theme' });
  choices().resetCustom();
  expect(choices().custom).toEqual(DEFAULT_CUSTOM);
});
