import { requireNativeModule } from 'expo';
import { onForegroundChange } from './appState';

/** The native module of `expo-screen-capture`. */
const system = requireNativeModule<{
  preventScreenCapture(): Promise<void>;
  allowScreenCapture(): Promise<void>;
}>('ExpoScreenCapture');

const preventedBy = new Set<string>();

const tellSystem = (): Promise<void> =>
  preventedBy.size > 0 ? system.preventScreenCapture() : system.allowScreenCapture();

// An app that was swiped away can keep running. It later gets a new window, which allows
// screenshots again.
onForegroundChange((isInFront) => {
  if (isInFront && preventedBy.size > 0) tellSystem().catch(() => {});
});

/** Whether this device can block screenshots. */
export const screenProtectionSupported = (): boolean => true;

/** Blocks screenshots until they are allowed again with every key that has blocked them. */
export function preventScreenCapture(key: string): Promise<void> {
  preventedBy.add(key);
  return tellSystem();
}

export function allowScreenCapture(key: string): Promise<void> {
  preventedBy.delete(key);
  return tellSystem();
}
