/*
 * Follows one script through a failure, a retry and a repeated request. The steps share the store
 * of loaded scripts, so their order matters.
 */
import { expect, test, vi } from 'vitest';
import { loadFonts } from '@/platform/system/fonts';
import { loadScriptFonts, scriptFontsLoaded } from './scriptFonts';

vi.mock('@/platform/system/fonts', () => ({ loadFonts: vi.fn(async () => {}) }));

test('the fonts of a script are loaded once, and again only after a failure', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const offline = new Error('offline');
  // Rejects only the first call. Later calls use the mock's default, which succeeds.
  vi.mocked(loadFonts).mockRejectedValueOnce(offline);

  expect(await loadScriptFonts('beng')).toBe(false);
  expect(warn).toHaveBeenCalledWith('[i18n] could not load fonts for', 'beng', offline);
  expect(scriptFontsLoaded('beng')).toBe(false);
  expect(await loadScriptFonts('beng')).toBe(true);
  expect(await loadScriptFonts('beng')).toBe(true);
  expect(await loadScriptFonts('latin')).toBe(true);
  // The two calls are the failure and the retry. The third request for "beng" and the one for
  // "latin" are answered from the store.
  expect(loadFonts).toHaveBeenCalledTimes(2);
});
