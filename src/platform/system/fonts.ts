import { loadAsync } from 'expo-font';
import { FACES } from './fontFaces';

export type FontScript = keyof typeof FACES;

/** Loads a script's fonts only when needed, not when the app starts. */
export function loadFonts(script: FontScript): Promise<void> {
  return loadAsync(FACES[script]);
}
