import { loadAsync } from 'expo-font';
import { FACES } from './fontFaces';

export type FontScript = keyof typeof FACES;

/** The files are fetched here, not when the app starts. */
export function loadFonts(script: FontScript): Promise<void> {
  return loadAsync(FACES[script]);
}
