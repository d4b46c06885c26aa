import { requireNativeModule } from 'expo';
import { onForegroundChange } from './appState';

/** Of `expo-screen-capture`. */
const system = requireNativeModule<{
  preventScreenCapture(): Promise<void>;
  allowScreenCapture(): Promise<void>;
}>('ExpoScreenCapture');

const preventedBy = new Set<string>();

const tellSystem = (): Promise<void> =>
  preventedBy.size > 0 ? system.preventScreenCapture() : system.allowScreenCapture();

// An app that was swiped away can run on, and gets a new window later, which allows them.
onForegroundChange((isInFront) => {
  if (isInFront && preventedBy.size > 0) tellSystem().catch(() => {});
});

/** Whether this device can keep a screen from being photographed. */
export const screenProtectionSupported = (): boolean => true;

/** Lasts until it is allowed again under every key under which it was prevented. */
export function preventScreenCapture(key: string): Promise<void> {
  preventedBy.add(key);
  return tellSystem();
}

export function allowScreenCapture(key: string): Promise<void> {
  preventedBy.delete(key);
  return tellSystem();
}
