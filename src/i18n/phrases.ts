import type en from './texts/en.json';
import { fill, ownValue, type TextParams, type Texts, useLanguageStore } from './translate';

type PhraseOf<K> = K extends `phrase.${infer P}` ? P : never;
/** An English sentence that is its own key. */
export type Phrase = PhraseOf<keyof typeof en>;

/** Translates phrases in components, as `useT` does with keys. */
export function useTx() {
  const texts = useLanguageStore((state) => state.texts);
  return (phrase: Phrase, params?: TextParams) => say(texts, phrase, params);
}

/**
 * Translates a phrase outside of components, such as in an event handler, as `t` does with keys.
 */
export function tx(phrase: Phrase, params?: TextParams): string {
  return say(useLanguageStore.getState().texts, phrase, params);
}

function say(texts: Texts, phrase: string, params?: TextParams): string {
  const text = ownValue(texts, `phrase.${phrase}`) ?? phrase;
  return params ? fill(text, params) : text;
}
