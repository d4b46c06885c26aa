import dayjs from 'dayjs';
import bn from 'dayjs/locale/bn';
import hi from 'dayjs/locale/hi';
import mr from 'dayjs/locale/mr';
import ta from 'dayjs/locale/ta';
import te from 'dayjs/locale/te';
import { create } from 'zustand';
import { untilFetched } from '@/platform/untilFetched';
import { RIGHT_TO_LEFT } from './character';
import type { LanguageCode, Translated } from './languages';
import en from './texts/en.json';

export type Texts = Readonly<Record<string, string>>;
export type TextParams = Readonly<Record<string, string | number | boolean | null | undefined>>;

type Key = keyof typeof en;
type PluralOf<K> = K extends `${infer Base}_one` ? Base : never;
/** A key with a `_one` and an `_other` text. `count` selects one of them. */
export type PluralKey = PluralOf<Key>;
export type TextKey = Exclude<Key, `${PluralKey}_${'one' | 'other'}` | `phrase.${string}`>;

export interface Translate {
  (key: TextKey, params?: TextParams): string;
  (key: PluralKey, params: TextParams & { count: number }): string;
  /** For a key that is made from a value, and that may have no text. */
  (key: string, params: TextParams & { defaultValue: string }): string;
}

interface LanguageState {
  language: string;
  texts: Texts;
  /** A new function for each language, so that components that use it render again. */
  t: Translate;
}

export const useLanguageStore = create<LanguageState>()(() => speaking('en', en));

/**
 * Returns the translation function for components. A component that called the global `t` would
 * keep its first text, because the React compiler caches calls whose arguments stay the same.
 */
export const useT = (): Translate => useLanguageStore((state) => state.t);

/** Translates a text outside of components, such as for dialogs, menus and alerts. */
export const t: Translate = (key: string, params?: TextParams) => {
  const { language, texts } = useLanguageStore.getState();
  return translate(language, texts, key, params);
};

// Only English is loaded at the start. It also replaces texts that another language lacks.
const loadTexts: Record<Translated, () => Promise<{ default: Texts }>> = {
  hi: () => import('./texts/hi.json'),
  bn: () => import('./texts/bn.json'),
  ta: () => import('./texts/ta.json'),
  te: () => import('./texts/te.json'),
  mr: () => import('./texts/mr.json'),
};
const DATES: Record<Translated, ILocale> = { hi, bn, ta, te, mr };

let wanted = 'en';

/** Switches texts and dates to the language `code` as soon as its texts are loaded. */
export async function applyLanguage(code: string): Promise<void> {
  wanted = code;
  const isSpoken = useLanguageStore.getState().language === code;
  const texts = isSpoken ? null : await textsOf(code);
  if (wanted !== code) return;
  dayjs.locale(ownValue(DATES, baseOf(code)) ?? 'en');
  if (texts) useLanguageStore.setState(speaking(code, texts));
}

async function textsOf(code: string): Promise<Texts> {
  const load = ownValue(loadTexts, baseOf(code));
  if (!load) return en;
  try {
    return (await load()).default;
  } catch (error) {
    console.warn('[i18n] could not load texts for', code, error);
    speakWhenFetched(code, load).catch(() => {}); // Errors other than "offline" were logged above.
    return en;
  }
}

/**
 * Switches the texts once they could be downloaded. Browsers load the texts of a language only when
 * it is first chosen, which fails offline.
 */
async function speakWhenFetched(code: string, load: () => Promise<{ default: Texts }>) {
  const { default: texts } = await untilFetched(load);
  if (wanted === code) useLanguageStore.setState(speaking(code, texts));
}

function speaking(language: string, texts: Texts): LanguageState {
  const t: Translate = (key: string, params?: TextParams) =>
    translate(language, texts, key, params);
  return { language, texts, t };
}

function translate(language: string, texts: Texts, key: string, params?: TextParams): string {
  const count = params?.count;
  const text =
    find(texts, language, key, count) ??
    find(en, 'en', key, count) ??
    String(params?.defaultValue ?? key);
  return params ? fill(text, params) : text;
}

function find(texts: Texts, language: string, key: string, count: unknown): string | undefined {
  if (typeof count !== 'number') return ownValue(texts, key);
  return ownValue(texts, `${key}_${pluralOf(language, count)}`) ?? ownValue(texts, key);
}

/** Ignores inherited properties, because keys can be received values such as "constructor". */
export const ownValue = <Value>(
  values: Readonly<Record<string, Value>>,
  key: string,
): Value | undefined => (Object.hasOwn(values, key) ? values[key] : undefined);

const exactlyOne = (size: number) => size === 1;
const upToOne = (size: number) => size <= 1;
/** Plural rules of Unicode CLDR, needed because Hermes has no Intl.PluralRules. */
const IS_ONE: Record<LanguageCode, (size: number) => boolean> = {
  en: exactlyOne,
  hi: upToOne,
  bn: upToOne,
  ta: exactlyOne,
  te: exactlyOne,
  mr: exactlyOne,
};

function pluralOf(language: string, count: number): 'one' | 'other' {
  const isOne = ownValue(IS_ONE, baseOf(language)) ?? exactlyOne;
  return isOne(Math.abs(count)) ? 'one' : 'other';
}

/** Returns the language without its region, such as "hi" for "hi-IN". */
const baseOf = (language: string) => language.replace(/-.*/, '');

export function fill(text: string, params: TextParams): string {
  const filled = text.replace(/\{\{(\w+)\}\}/g, (_, name: string) => {
    const value = String(params[name] ?? '');
    return RIGHT_TO_LEFT.test(value) ? `${ISOLATE}${value}${END_OF_ISOLATE}` : value;
  });
  return filled.includes(ISOLATE) ? `${LEFT_TO_RIGHT}${filled}` : filled;
}

// Invisible characters around names in Urdu and other right-to-left scripts. Without them, "Bilal
// removed Salman" would read as the opposite.
const ISOLATE = '\u2068';
const END_OF_ISOLATE = '\u2069';
const LEFT_TO_RIGHT = '\u200e';
