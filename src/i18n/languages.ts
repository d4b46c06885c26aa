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

/** Whatever is kept by language is a record of these, so that the compiler asks for a new one. */
export type LanguageCode = (typeof LANGUAGES)[number]['code'];
export type Translated = Exclude<LanguageCode, 'en'>;

/** The first of the device's languages that Halu speaks. */
export function systemLanguage(): string {
  try {
    return deviceLanguages().find((code) => languageOf(code)) ?? 'en';
  } catch {
    return 'en'; // A device that can't tell its language still opens the app.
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
