import { AppState } from 'react-native';

export const isInForeground = (): boolean => AppState.currentState === 'active';

/**
 * Calls the listener when the app enters or leaves the foreground. Returns a function that
 * unsubscribes.
 */
export function onForegroundChange(listener: (inForeground: boolean) => void): () => void {
  const subscription = AppState.addEventListener('change', (state) => listener(state === 'active'));
  return () => subscription.remove();
}
