import { getLocales } from 'expo-localization';

/**
 * Returns the person's preferred languages as codes without region or script, the most preferred
 * first.
 */
export function deviceLanguages(): string[] {
  return getLocales().flatMap(({ languageCode }) => languageCode ?? []);
}
