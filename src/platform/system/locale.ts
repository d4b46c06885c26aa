import { getLocales } from 'expo-localization';

/** The language codes that the person prefers, without region or script, the first one first. */
export function deviceLanguages(): string[] {
  return getLocales().flatMap(({ languageCode }) => languageCode ?? []);
}
