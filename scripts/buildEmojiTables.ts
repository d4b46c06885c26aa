/**
 * Writes the tables of the emoji picker. Run it by hand when Unicode has new emoji:
 *
 *   npm install --no-save unicode-emoji-json cldr-annotations-full cldr-annotations-derived-full
 *   node scripts/buildEmojiTables.ts
 */
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { LanguageCode } from '../src/i18n/languages.ts';
import { foldWords } from '../src/media/pickers/emoji/foldWords.ts';

interface Group {
  slug: string;
  emojis: { emoji: string; emoji_version: string }[];
}

/** The name of each emoji in CLDR (`tts`), and more words for it (`default`). */
type Annotations = Record<string, { tts?: [string]; default?: string[] } | undefined>;

const ROOT = path.resolve(import.meta.dirname, '..');
const TABLES = path.join(ROOT, 'src/media/pickers/emoji');
const ICONS = ['😀', '👋', '🐻', '🍎', '🚗', '⚽', '💡', '💜', '🏁'];
const LANGUAGES: Record<LanguageCode, true> = {
  en: true,
  hi: true,
  bn: true,
  ta: true,
  te: true,
  mr: true,
};
/** The newest version of emoji that all supported Android versions can draw. */
const OLDEST_VERSION = 5;

const groups = read<Group[]>('unicode-emoji-json/data-by-group.json');
const all = groups.flatMap(({ emojis }) => emojis);

const newer = all.filter(({ emoji_version }) => Number(emoji_version) > OLDEST_VERSION);
const byVersion = Object.groupBy(newer, ({ emoji_version }) => emoji_version);
write('groups.json', {
  groups: groups.map(({ slug, emojis }, place) => ({
    key: slug.replace(/_.*/, ''),
    icon: ICONS[place],
    emojis: join(emojis),
  })),
  versions: Object.entries(byVersion)
    .map(([version, emojis = []]) => ({ version: Number(version), emojis: join(emojis) }))
    .sort((a, b) => a.version - b.version),
});

for (const language of Object.keys(LANGUAGES)) {
  const annotations = {
    ...annotationsIn(`cldr-annotations-derived-full/annotationsDerived/${language}`),
    ...annotationsIn(`cldr-annotations-full/annotations/${language}`),
  };
  const words = all.map(({ emoji }) => wordsFor(emoji, annotations));
  write(`words/${language}.json`, words);
}

function annotationsIn(folder: string): Annotations {
  const [content] = Object.values(
    read<Record<string, { annotations: Annotations }>>(`${folder}/annotations.json`),
  );
  return content?.annotations ?? {};
}

/** Returns the name, followed by the words that it does not contain yet. */
function wordsFor(emoji: string, annotations: Annotations): string {
  const { tts: [name] = [''], default: more = [] } =
    annotations[emoji.replaceAll('\uFE0F', '')] ?? {};
  const longestFirst = foldWords(more.join(' '))
    .split(/\s+/)
    .sort((a, b) => b.length - a.length);
  return longestFirst.reduce(
    (words, word) => (words.includes(word) ? words : `${words} ${word}`),
    foldWords(name),
  );
}

function join(emojis: Group['emojis']): string {
  return emojis.map(({ emoji }) => emoji).join(' ');
}

function read<T>(file: string): T {
  return JSON.parse(readFileSync(path.join(ROOT, 'node_modules', file), 'utf8'));
}

function write(file: string, content: unknown) {
  writeFileSync(path.join(TABLES, file), `${JSON.stringify(content, null, 2)}\n`);
}
