import { Asset } from 'expo-asset';
import { loadAsync } from 'expo-font';
import BricolageGrotesque_700Bold from '../../../assets/fonts/BricolageGrotesque_700Bold.woff2';
import BricolageGrotesque_800ExtraBold from '../../../assets/fonts/BricolageGrotesque_800ExtraBold.woff2';
import Geist_400Regular from '../../../assets/fonts/Geist_400Regular.woff2';
import Geist_500Medium from '../../../assets/fonts/Geist_500Medium.woff2';
import Geist_600SemiBold from '../../../assets/fonts/Geist_600SemiBold.woff2';
import Geist_700Bold from '../../../assets/fonts/Geist_700Bold.woff2';
import GeistMono_400Regular from '../../../assets/fonts/GeistMono_400Regular.woff2';
import GeistMono_500Medium from '../../../assets/fonts/GeistMono_500Medium.woff2';
import letters from '../../../assets/fonts/letters.json';
import { FACES } from './fontFaces';
import type * as phone from './fonts';

/** Fonts with fewer letters, a quarter of the size. Created by `scripts/cutFonts.mjs`. */
const CUT_FACES: Record<string, string> = {
  BricolageGrotesque_700Bold,
  BricolageGrotesque_800ExtraBold,
  Geist_400Regular,
  Geist_500Medium,
  Geist_600SemiBold,
  Geist_700Bold,
  GeistMono_400Regular,
  GeistMono_500Medium,
};
const CUT_LETTERS = letters.map((range) => `U+${range}`).join();
/**
 * The other letters and symbols of the whole fonts. Emoji are not included, so that they never load
 * a whole font.
 */
const OTHER_LETTERS = 'U+100-52f, U+1e00-1eff, U+2070-22ff';
/**
 * After this time, the screen appears in the browser's own font, and changes when ours has loaded.
 */
const PATIENCE_MS = 8000;

export const loadFonts: typeof phone.loadFonts = (script) =>
  script === 'latin' ? loadLatin() : loadAsync(FACES[script]);

/**
 * Loads the small fonts. The browser loads a whole font when it first shows a letter that only the
 * whole font has.
 */
async function loadLatin(): Promise<void> {
  const loads = Object.entries(FACES.latin).map(([family, whole]) => {
    const cut = CUT_FACES[family];
    declare(family, whole, cut && OTHER_LETTERS);
    // If both fonts have a letter, the browser uses the font that was added last.
    return cut && declare(family, cut, CUT_LETTERS).load();
  });
  await Promise.race([Promise.all(loads), new Promise((end) => setTimeout(end, PATIENCE_MS))]);
}

function declare(family: string, file: string | number, unicodeRange?: string): FontFace {
  const source = `url("${Asset.fromModule(file).uri}")`;
  const face = new FontFace(family, source, { unicodeRange, display: 'swap' });
  document.fonts.add(face);
  return face;
}
