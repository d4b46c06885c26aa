// Cuts the Latin letters out of our fonts, for the first screen in a browser. Run it after a font
// has changed: npm install --no-save subset-font@2.9.0 && node scripts/cutFonts.mjs
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import ranges from '../assets/fonts/letters.json' with { type: 'json' };

const subsetFont = createRequire(import.meta.url)('subset-font');
const PACKAGES = path.join(import.meta.dirname, '../node_modules/@expo-google-fonts');
const FOLDER = path.join(import.meta.dirname, '../assets/fonts');
// Part of the built app, because the licence of the fonts requires it.
const LICENCES = path.join(import.meta.dirname, '../public/licences');
const FAMILIES = [
  ['bricolage-grotesque', 'BricolageGrotesque', ['700Bold', '800ExtraBold']],
  ['geist', 'Geist', ['400Regular', '500Medium', '600SemiBold', '700Bold']],
  ['geist-mono', 'GeistMono', ['400Regular', '500Medium']],
];

/** The features that browsers apply by default, and digits of equal width. */
const keepFeatures = ['ccmp', 'locl', 'kern', 'mark', 'mkmk', 'liga', 'calt', 'rvrn', 'tnum'];

const letters = ranges
  .map((range) => range.split('-').map((hex) => Number.parseInt(hex, 16)))
  .flatMap(([first, last]) => Array.from({ length: last - first + 1 }, (_, step) => first + step))
  .map((code) => String.fromCodePoint(code))
  .join('');

for (const [home, family, weights] of FAMILIES) {
  copyFileSync(path.join(PACKAGES, home, 'LICENSE_FONT'), path.join(LICENCES, `${family}-OFL.txt`));
  for (const weight of weights) {
    const name = `${family}_${weight}`;
    const whole = readFileSync(path.join(PACKAGES, home, weight, `${name}.ttf`));
    const cut = await subsetFont(whole, letters, { targetFormat: 'woff2', keepFeatures });
    writeFileSync(path.join(FOLDER, `${name}.woff2`), cut);
  }
}
