import type { FontScript } from '@/platform/system/fonts';
import { deviceLanguages } from '@/platform/system/locale';

export interface LanguageInfo {
  code: string;
  /** Its name in its own script. */
  native: string;
  english: string;
  script: FontScript;
}

export const LANGUAGES = [
  { code: 'en', native: 'English', english: 'English', script: 'latin' },
  { code: 'hi', native: 'हिन्दी', english: 'Hindi', script: 'deva' },
  { code: 'bn', native: 'বাংলা', english: 'Bengali', script: 'beng' },
  { code: 'ta', native: 'தமிழ்', english: 'Tamil', script: 'taml' },
  { code: 'te', native: 'తెలుగు', english: 'Telugu', script: 'telu' },
  { code: 'mr', native: 'मराठी', english: 'Marathi', script: 'deva' },
] as const satisfies readonly LanguageInfo[];

/** Tables by language are records of these codes, so that the compiler finds missing languages. */
export type LanguageCode = (typeof LANGUAGES)[number]['code'];
export type Translated = Exclude<LanguageCode, 'en'>;

/** Returns the first of the device's languages that Halu is translated into, or English. */
export function systemLanguage(): string {
  try {
    return deviceLanguages().find((code) => languageOf(code)) ?? 'en';
  } catch {
    return 'en'; // The app must open even if the device's languages can't be read.
  }
}

/** `choice` is "system" or a language code. */
export function resolveLanguage(choice: string): string {
  return choice === 'system' ? systemLanguage() : choice;
}

export function scriptFor(code: string): FontScript {
  return languageOf(code)?.script ?? 'latin';
}

const languageOf = (code: string) => LANGUAGES.find((language) => language.code === code);
