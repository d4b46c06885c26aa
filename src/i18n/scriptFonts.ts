import { create } from 'zustand';
import { type FontScript, loadFonts } from '@/platform/system/fonts';

/** Latin fonts are loaded before the first screen. */
const useScriptFonts = create<{ loaded: readonly FontScript[] }>()(() => ({ loaded: ['latin'] }));

export const useScriptFontsLoaded = (script: FontScript) =>
  useScriptFonts(({ loaded }) => loaded.includes(script));

export const scriptFontsLoaded = (script: FontScript) =>
  useScriptFonts.getState().loaded.includes(script);

/** Loads the fonts of a script if needed, and returns whether they can be used. */
export async function loadScriptFonts(script: FontScript): Promise<boolean> {
  if (scriptFontsLoaded(script)) return true;
  try {
    await loadFonts(script);
    useScriptFonts.setState(({ loaded }) => ({ loaded: [...loaded, script] }));
    return true;
  } catch (error) {
    console.warn('[i18n] could not load fonts for', script, error);
    return false;
  }
}
