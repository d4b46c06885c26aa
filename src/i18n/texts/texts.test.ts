/*
 * Keeps the language tables in step with each other and with the code that uses them. Two tests
 * read the source files as plain text and find keys, phrases and translation calls with regular
 * expressions, so they depend on how a call is written. The paths are relative, so the tests must
 * run from the root of the project. The others compare each table with the English one, whose keys
 * and placeholders are the standard.
 */
import { globSync, readFileSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import type { Translated } from '../languages';
import bn from './bn.json';
import en from './en.json';
import hi from './hi.json';
import mr from './mr.json';
import notes from './notes.json';
import ta from './ta.json';
import te from './te.json';

/** Keys of texts that are the same in every language. */
const NAMES = [
  'common.copyright',
  'auth.emailPlaceholder',
  'auth.usernamePlaceholder',
  'profile.cipherHint',
  'spaces.composer.gif',
  'spaces.media.tab_gifs',
  'phrase.Google Drive',
];

const english = Object.entries(en);

test('every text of the tables is used in the code', () => {
  // Search the backend, too, because its messages to people are among the phrases.
  const code = globSync('{src,supabase,dev-backend}/**/*.{ts,tsx,sql}')
    .filter((file) => !/\.test\.|^src\/i18n/.test(file))
    .map((file) => readFileSync(file, 'utf8'))
    .join('\n');
  // Collects quoted names with at least one dot. The quotes are only looked at, not matched, so
  // the set holds bare keys.
  const keys = new Set(code.match(/(?<=['"`])[a-z]\w*(\.\w+)+(?=['"`])/gi));
  // A template such as `auth.strength${score}` uses every key that it can match.
  const patterns = Array.from(code.matchAll(/`([a-z]\w*\.[\w.]*\$\{[^`]+)`/gi), ([, template]) =>
    (template ?? '').replaceAll('.', '\\.').replace(/\$\{[^}]*\}/g, '\\w+'),
  );
  // The anchors make a pattern cover the whole key: `auth\.strength\w+` matches "auth.strength2",
  // but no key with a further dot.
  const built = new RegExp(`^(${patterns.join('|')})$`);

  // Phrases must appear in the code word for word. Plural keys are used without their ending, so
  // 'thread.members' counts for both "thread.members_one" and "thread.members_other".
  const isShown = (key: string) => {
    const phrase = /^phrase\.(.*)/.exec(key)?.[1];
    if (phrase) return code.includes(`'${phrase}'`) || code.includes(`"${phrase}"`);
    const plain = key.replace(/_(one|other)$/, '');
    return keys.has(key) || keys.has(plain) || built.test(key) || built.test(plain);
  };
  const unused = Object.keys(en).filter((key) => !isShown(key));

  expect(unused, 'no screen shows these: delete them in all six tables').toEqual([]);
});

test('every translation call passes a value for each placeholder of its text', () => {
  const lacking = globSync('src/**/*.{ts,tsx}')
    .filter((file) => !/\.test\./.test(file))
    .flatMap((file) => {
      const code = readFileSync(file, 'utf8');
      return Array.from(code.matchAll(/\b(t|tx|translate)\(/g), ({ index, 0: start }) => {
        const [keys = '', values = ''] = argumentsAt(code, index + start.length);
        // The names of values in a variable or a spread are unknown.
        if (/^[^{]|\.\.\./.test(values)) return [];
        // A call without values gives an empty set, which suffices only for texts without
        // placeholders.
        const given = new Set(values.match(/\w+/g));
        const isFilled = (text: string) => placeholders(text).isSubsetOf(given);
        // A template can name several texts, and one that is filled is enough. Otherwise, the
        // first one stands for the call in the report. Strings that name no text add nothing.
        return textsNamedIn(keys).flatMap((texts) =>
          texts.some(isFilled) ? [] : texts.slice(0, 1).map((text) => `${file}: ${text}`),
        );
      }).flat();
    });
  expect(lacking).toEqual([]);
});

test('every text with a number has both plural forms, and every note belongs to a text', () => {
  const keys = new Set(Object.keys(en));
  // For example, "thread.members_one" requires "thread.members_other".
  const halves = [...keys].filter(
    (key) => /_one$/.test(key) && !keys.has(key.replace(/one$/, 'other')),
  );
  expect(halves).toEqual([]);
  expect(Object.keys(notes).filter((key) => !keys.has(key))).toEqual([]);
});

const TABLES: Record<Translated, [Record<string, string>, RegExp]> = {
  hi: [hi, /\p{Script=Devanagari}/u],
  mr: [mr, /\p{Script=Devanagari}/u],
  bn: [bn, /\p{Script=Bengali}/u],
  ta: [ta, /\p{Script=Tamil}/u],
  te: [te, /\p{Script=Telugu}/u],
};

describe.each(Object.entries(TABLES))('%s', (code, [texts, ownScript]) => {
  test('has the texts of the English table', () => {
    // Comparing arrays also requires the same order of keys as in the English table.
    expect(Object.keys(texts)).toEqual(Object.keys(en));
  });

  test('has the same placeholders as the English texts', () => {
    // A word can replace the number in a form that is only for 1. In Hindi and Bengali, it is also
    // for 0.
    const mayBeWord = (key: string) => key.endsWith('_one') && !['hi', 'bn'].includes(code);
    const differing = english.filter(([key, text]) => {
      const [needed, given] = [placeholders(text), placeholders(texts[key])];
      // If English has "{{count}}" in a `_one` text, Marathi may drop it, but Hindi must keep it.
      // If the English text has none, or it was removed from `needed` here, the next line lets the
      // translation have it anyway.
      if (mayBeWord(key)) needed.delete('count');
      if (key.endsWith('_one')) needed.has('count') || given.delete('count');
      return needed.symmetricDifference(given).size > 0;
    });
    expect(differing.map(([key]) => key)).toEqual([]);
  });

  test('has no untranslated English words', () => {
    const left = Object.entries(texts).filter(([key, text]) => {
      // Placeholder names are English in every table, so they are taken out first.
      const words = text.replace(/\{\{\w+\}\}/g, '…');
      const isEnglish = /[a-z]/i.test(words) && !ownScript.test(words);
      // Latin letters are fine next to the language's own script, as in a sentence with a product
      // name. Three Latin words in a row are reported in any case, even for the keys in `NAMES`.
      return (isEnglish && !NAMES.includes(key)) || /([a-z’']+ ){2}[a-z]+/i.test(words);
    });
    expect(left.map(([key]) => key)).toEqual([]);
  });
});

/** Returns the first two arguments of the call whose opening bracket is just before `start`. */
function argumentsAt(code: string, start: number): string[] {
  // Collects the positions around the arguments: the opening bracket, each comma outside of inner
  // brackets, and the closing bracket. In `t(a, f(b, c))`, the comma after `b` is at depth 1 and
  // is skipped, which leaves `a` and `f(b, c)`.
  const ends = [start - 1];
  let depth = 0;
  for (let at = start; depth >= 0; at++) {
    // Past the end of the code, a missing character counts as a closing bracket, so the loop ends.
    const sign = code[at] ?? ')';
    if ('([{'.includes(sign)) depth++;
    if (')]}'.includes(sign)) depth--;
    if (depth < 0 || (depth === 0 && sign === ',')) ends.push(at);
  }
  return ends.slice(1).map((end, place) => code.slice((ends[place] ?? 0) + 1, end).trim());
}

/** Returns the English texts of each key in `code`. `auth.strength${score}` matches several. */
function textsNamedIn(code: string): string[][] {
  // Only one of the three groups matches, and `join` turns the others into empty strings.
  return Array.from(code.matchAll(/'([^']+)'|"([^"]+)"|`([^`]+)`/g), ([, ...found]) => {
    // Escaping comes first, so the replacement has to look for the escaped form of `${…}`.
    const pattern = RegExp.escape(found.join('')).replace(/\\\$\\\{.*?\\\}/g, '\\w+');
    // The optional prefix finds phrases, which `tx` gets without it. A plural key is checked by
    // its `_other` text, because the `_one` text may lack the number.
    const name = new RegExp(`^(phrase\\.)?${pattern}(_other)?$`);
    return english.filter(([key]) => name.test(key)).map(([, text]) => text);
  });
}

/**
 * "{{count}} members" gives "count". A missing text gives an empty set.
 */
const placeholders = (text = '') =>
  new Set(text.match(/\{\{\w+\}\}/g)?.map((name) => name.slice(2, -2)));
