/*
 * Tests translation with the real tables and the real store. The store and the language of dayjs
 * are shared by all tests, so each one starts by going back to English. The tests cover plural
 * forms, switching between languages, the fallback to English and the insertion of values.
 */
import dayjs from 'dayjs';
import { beforeEach, expect, test } from 'vitest';
import { LANGUAGES } from './languages';
import { tx } from './phrases';
import { applyLanguage, t, useLanguageStore } from './translate';

// The promise is returned, so Vitest waits until English is active.
beforeEach(() => applyLanguage('en'));

test.each(LANGUAGES.map(({ code }) => code))(
  'texts with a number use the correct plural form in %s',
  async (code) => {
    await applyLanguage(code);
    const { texts } = useLanguageStore.getState();
    // Node's own plural rules check the handwritten ones. For example, 0.5 takes the `_one` text
    // in Hindi but `_other` in English.
    const rules = new Intl.PluralRules(code);
    for (const count of [0, 0.5, 1, 1.5, 2, 5, 11, 21, 100]) {
      const text = texts[`thread.members_${rules.select(count)}`];
      expect(t('thread.members', { count })).toBe(text?.replace('{{count}}', `${count}`));
    }
  },
);

test('texts, phrases and dates use the language that was chosen last', async () => {
  // Hindi is requested before the Tamil texts have arrived, so Tamil is dropped when they do.
  await Promise.all([applyLanguage('ta'), applyLanguage('hi')]);
  expect(t('common.cancel')).toBe('रद्द करें');
  expect(tx('Unlock')).toBe('अनलॉक करें');
  expect(dayjs('2026-01-05').format('MMMM')).toBe('जनवरी');

  // Hindi is active already and loads nothing, but the call must still cancel the pending switch
  // to Telugu.
  await Promise.all([applyLanguage('te'), applyLanguage('hi')]);
  expect(t('common.cancel')).toBe('रद्द करें');
});

test('a new language replaces the function `t`, so that compiled screens render again', async () => {
  const before = useLanguageStore.getState().t;
  // Choosing the active language again leaves the store alone, so nothing renders needlessly.
  await applyLanguage('en');
  expect(useLanguageStore.getState().t).toBe(before);
  await applyLanguage('mr');
  expect(useLanguageStore.getState().t).not.toBe(before);
});

test('a language without translations shows English texts', async () => {
  // No loader is found under this name, so the English texts are used, and 0 takes the `_other`
  // form.
  await applyLanguage('__proto__');
  expect(t('common.cancel')).toBe('Cancel');
  expect(t('thread.members', { count: 0 })).toBe('0 members');
  expect(tx('Unlock')).toBe('Unlock');
});

test('a name with special characters is inserted unchanged', () => {
  // `$&` would insert the match if the value were a replacement string, and `{{name}}` would
  // vanish if inserted values were searched again.
  expect(t('thread.typingOne', { name: '<b>$& {{name}}</b>' })).toBe(
    '<b>$& {{name}}</b> is typing…',
  );
});

test('names in Urdu do not change the word order of an English sentence', () => {
  // Each name is isolated by itself. The mark at the start keeps the sentence running from left to
  // right although it begins with an Urdu name.
  expect(t('groups.event.removed.other', { actor: 'بلال', target: 'سلمان' })).toBe(
    '\u200e\u2068بلال\u2069 removed \u2068سلمان\u2069',
  );
});

test('a key made from a received value such as "constructor" finds only texts', () => {
  const defaultValue = 'Unknown: {{value}}';
  for (const value of ['constructor', '__proto__', 'x'])
    expect(t(value, { value, defaultValue })).toBe(`Unknown: ${value}`);
});

test('placeholders without a value are removed, unless no values are passed at all', () => {
  const phrase = 'At least {{n}} characters that you choose. Use a long, unique phrase.';
  // With an empty object, the placeholder is filled with nothing. Without an object, the text
  // isn't filled at all and keeps "{{n}}".
  expect(tx(phrase, { n: 12 })).toBe(phrase.replace('{{n}}', '12'));
  expect(tx(phrase, {})).toBe(phrase.replace('{{n}}', ''));
  expect(tx(phrase)).toBe(phrase);
});
