import type { Translated } from '@/i18n/languages';
import { ownValue } from '@/i18n/translate';
import { emojiVersion } from '@/platform/system/emojiVersion';
import { foldWords } from './foldWords';

export interface EmojiGroup {
  /** Name of the group, such as "smileys". */
  key: string;
  /** An emoji that represents the group. */
  icon: string;
  /** Each emoji with its name and further words, in the person's language and in English. */
  emojis: [emoji: string, words: string][];
}

const MAX_RESULTS = 160;

const loadWords: Record<Translated, () => Promise<{ default: string[] }>> = {
  hi: () => import('./words/hi.json'),
  bn: () => import('./words/bn.json'),
  ta: () => import('./words/ta.json'),
  te: () => import('./words/te.json'),
  mr: () => import('./words/mr.json'),
};

/** Loads all emoji that this device can show. */
export async function loadEmojiGroups(language: string): Promise<EmojiGroup[]> {
  const [{ default: tables }, { default: english }, own] = await Promise.all([
    import('./groups.json'),
    import('./words/en.json'),
    ownValue(loadWords, language)?.(),
  ]);
  const tooNew = new Set(
    tables.versions
      .filter(({ version }) => version > emojiVersion)
      .flatMap(({ emojis }) => emojis.split(' ')),
  );
  const words = english.map((text, place) => (own ? `${own.default[place]} ${text}` : text));
  let place = 0;
  return tables.groups.map(({ emojis, ...group }) => ({
    ...group,
    emojis: emojis
      .split(' ')
      .map((emoji): [string, string] => [emoji, words[place++] ?? ''])
      .filter(([emoji]) => !tooNew.has(emoji)),
  }));
}

/** Finds emoji whose words contain everything that was typed, in any order. */
export function findEmoji(groups: EmojiGroup[], query: string, limit = MAX_RESULTS): string[] {
  const parts = foldWords(query).trim().split(/\s+/);
  return groups
    .flatMap(({ emojis }) => emojis)
    .filter(([, words]) => parts.every((part) => words.includes(part)))
    .slice(0, limit)
    .map(([emoji]) => emoji);
}
