import dayjs from 'dayjs';
import { beforeEach, expect, test } from 'vitest';
import { LANGUAGES } from './languages';
import { tx } from './phrases';
import { applyLanguage, t, useLanguageStore } from './translate';

beforeEach(() => applyLanguage('en'));

test.each(LANGUAGES.map(({ code }) => code))('numbers choose their words in %s', async (code) => {
  await applyLanguage(code);
  const { texts } = useLanguageStore.getState();
  const rules = new Intl.PluralRules(code);
  for (const count of [0, 0.5, 1, 1.5, 2, 5, 11, 21, 100]) {
    const text = texts[`thread.members_${rules.select(count)}`];
    expect(t('thread.members', { count })).toBe(text?.replace('{{count}}', `${count}`));
  }
});

test('texts, phrases and dates speak the language that was chosen last', async () => {
  await Promise.all([applyLanguage('ta'), applyLanguage('hi')]);
  expect(t('common.cancel')).toBe('रद्द करें');
  expect(tx('Unlock')).toBe('अनलॉक करें');
  expect(dayjs('2026-01-05').format('MMMM')).toBe('जनवरी');

  await Promise.all([applyLanguage('te'), applyLanguage('hi')]);
  expect(t('common.cancel')).toBe('रद्द करें');
});

test('a new language comes with a new function, or compiled screens would not be redrawn', async () => {
  const before = useLanguageStore.getState().t;
  await applyLanguage('en');
  expect(useLanguageStore.getState().t).toBe(before);
  await applyLanguage('mr');
  expect(useLanguageStore.getState().t).not.toBe(before);
});

test('a language without texts speaks English', async () => {
  await applyLanguage('__proto__');
  expect(t('common.cancel')).toBe('Cancel');
  expect(t('thread.members', { count: 0 })).toBe('0 members');
  expect(tx('Unlock')).toBe('Unlock');
});

test('a name is inserted as it is', () => {
  expect(t('thread.typingOne', { name: '<b>$& {{name}}</b>' })).toBe(
    '<b>$& {{name}}</b> is typing…',
  );
});

test('a sentence with names in Urdu stays in its order', () => {
  expect(t('groups.event.removed.other', { actor: 'بلال', target: 'سلمان' })).toBe(
    '\u200e\u2068بلال\u2069 removed \u2068سلمان\u2069',
  );
});

test('a key made from a received value never finds what is no text', () => {
  const defaultValue = 'Unknown: {{value}}';
  for (const value of ['constructor', '__proto__', 'x'])
    expect(t(value, { value, defaultValue })).toBe(`Unknown: ${value}`);
});

test('placeholders of a phrase', () => {
  const phrase = 'At least {{n}} characters that you choose. Use a long, unique phrase.';
  expect(tx(phrase, { n: 12 })).toBe(phrase.replace('{{n}}', '12'));
  expect(tx(phrase, {})).toBe(phrase.replace('{{n}}', ''));
  expect(tx(phrase)).toBe(phrase);
});
