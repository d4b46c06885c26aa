/**
 * Draws each <name>.svg in assets/stickers as a <name>.webp beside it, and lists the images for the
 * app. Run it by hand after a change: node scripts/drawStickers.ts
 */
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { startChromium } from '../e2e/chromium.ts';

const FOLDER = path.resolve(import.meta.dirname, '../assets/stickers');
const LIST = path.resolve(
  import.meta.dirname,
  '../src/media/pickers/stickers/bundledStickerAssets.ts',
);
/**
 * A picture must stay below this, so one of exactly 40,000 bytes is refused.
 */
const MAX_BYTES = 40_000;
/**
 * Best first, because `draw` takes the first result that fits.
 */
const QUALITIES = [0.94, 0.9, 0.85, 0.8, 0.7, 0.6];

const server = await startChromium();
try {
  const browser = await chromium.connect(server.wsEndpoint());
  const page = await browser.newPage();
  const drawings = globSync('*/*.svg', { cwd: FOLDER }).sort();
  for (const name of drawings) {
    const file = path.join(FOLDER, name);
    const picture = await draw(page, readFileSync(file, 'base64'));
    // Ends the run before the list is written, but pictures drawn earlier in the loop are already
    // replaced.
    if (!picture) throw new Error(`${name} stays above ${MAX_BYTES} bytes`);
    writeFileSync(file.replace('.svg', '.webp'), picture);
  }
  writeFileSync(LIST, listOf(drawings.map((name) => name.replace('.svg', ''))));
  console.log(`${drawings.length} stickers drawn.`);
} finally {
  await server.close();
}

/** Returns the sticker in the best quality that stays below the size limit. */
async function draw(page: Page, svg: string): Promise<Buffer | undefined> {
  // Playwright sends the function's source to the page, where this module's constants don't exist.
  // So the qualities go along as an argument, and the pictures return as base64 text.
  const tries = await page.evaluate(inBrowser, { svg, qualities: QUALITIES });
  return tries.map((webp) => Buffer.from(webp, 'base64')).find(({ length }) => length < MAX_BYTES);
}

async function inBrowser({ svg, qualities }: { svg: string; qualities: number[] }) {
  const image = new Image();
  image.src = `data:image/svg+xml;base64,${svg}`;
  // Drawing before the image is decoded could leave the canvas empty.
  await image.decode();
  const canvas = new OffscreenCanvas(512, 512);
  canvas.getContext('2d')?.drawImage(image, 0, 0, 512, 512);
  const encode = async (quality: number) => {
    const blob = await canvas.convertToBlob({ type: 'image/webp', quality });
    return new Uint8Array(await blob.arrayBuffer()).toBase64();
  };
  // Keeps the order of the qualities, whichever encoding ends first.
  return Promise.all(qualities.map(encode));
}

function listOf(keys: string[]): string {
  // Makes an identifier of a key: "halu-faces/grin" becomes "haluFacesGrin". Keys that differ only
  // in their separators would get the same name and clash as imports. The type in the written list
  // refers to `haluFacesGrin`, so a drawing with that name has to exist.
  const nameOf = (key: string) =>
    key.replace(/\W(\w)/g, (_, letter: string) => letter.toUpperCase());
  return [
    '// Written by scripts/drawStickers.ts.',
    ...keys.map((key) => `import ${nameOf(key)} from '@/../assets/stickers/${key}.webp';`),
    '',
    '/** The pictures of the stickers that come with the app, by pack and id. */',
    'export const BUNDLED_STICKER_ASSETS: Readonly<Record<string, typeof haluFacesGrin>> = {',
    ...keys.map((key) => `  '${key}': ${nameOf(key)},`),
    '};',
    '',
  ].join('\n');
}
