import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import english from '@/i18n/texts/en.json';
import hindi from '@/i18n/texts/hi.json';
import { escaped } from './tour.ts';

/**
 * Files with expected English texts: people's messages, a new Space's content and permission names.
 */
const ENGLISH_SOURCES = [
  'e2e/screens/livedIn.ts',
  'src/spaces/model/templates.ts',
  'src/spaces/model/permissionMeta.ts',
];

const NAMES_AND_SAMPLES = [
  // Names of themes, sticker packs, devices and languages.
  /Ink & Brass|Paper|Vice Nights|Midnight|Desi Talk|Halu (Critters|Faces|Things)/g,
  /\w+ \(Browser\)|Test device( \(Node\))?|English/g,
  // Examples in empty fields, and the key length below the cipher's name.
  /^(handle|Weather|weather_bot|start - Say hello\s+help - What I can do|256-bit)$/g,
  /^\w+ Permissions$/gi,
  /\b(general|welcome|rules|announcements|introductions|help-forum|mod-(chat|log))\b/g,
  // A payment's random number, which can contain a word by chance.
  /\bHLU[A-Z\d]+/g,
  // The server's welcome message in a new Space.
  /Welcome to Mountain club! .* get started\./g,
];

const ADDRESS = /\S*[@/]\S*/g;

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[a-z]{3,}/g) ?? [];
const borrowed = new Set(
  wordsOf(
    Object.values(hindi)
      .join()
      .replace(/{{\w+}}/g, ''),
  ),
);
const vocabulary = new Set(wordsOf(JSON.stringify(english))).difference(borrowed);

/** Matches a string, or a tag that is followed by its emoji. */
const QUOTED = /(\w+): '\p{Emoji_Presentation}'|'([^'\n]*)'|"([^"\n]*)"/gu;

const written = ENGLISH_SOURCES.flatMap((file) =>
  Array.from(readFileSync(file, 'utf8').matchAll(QUOTED), ([, tag, single, double]) =>
    (tag ?? single ?? double ?? '').replace(/[*`]/g, ''),
  ),
)
  .filter((text) => /^[A-Z]/.test(text))
  .sort((a, b) => b.length - a.length)
  .map((text) => new RegExp(`(?<![a-z])${escaped(text)}(?![a-z])`, 'g'));

/**
 * Texts and labels on a Hindi screen that contain a word of the English texts, or are a text key.
 */
export async function findEnglish(page: Page): Promise<string[]> {
  const texts = await page.evaluate(() => [
    // biome-ignore lint/performance/useDomNodeTextContent: It would join what stands apart.
    ...document.body.innerText.split('\n'),
    ...['aria-label', 'aria-valuetext', 'placeholder', 'title', 'alt'].flatMap((name) =>
      Array.from(document.querySelectorAll(`[${name}]`), (one) => one.getAttribute(name) ?? ''),
    ),
  ]);
  return [...new Set(texts)].filter((text) => text in english || hasEnglish(text));
}

function hasEnglish(text: string): boolean {
  if (wordsOf(text).length === 0) return false;
  const rest = [...NAMES_AND_SAMPLES, ...written, ADDRESS].reduce(
    (left, known) => left.replace(known, ' '),
    text,
  );
  return wordsOf(rest).some((word) => vocabulary.has(word));
}
