import { AppState } from 'react-native';

export const isInForeground = (): boolean => AppState.currentState === 'active';

/** Tells when the app comes to the front and when it leaves; gives the function that ends this. */
export function onForegroundChange(listener: (inForeground: boolean) => void): () => void {
  const subscription = AppState.addEventListener('change', (state) => listener(state === 'active'));
  return () => subscription.remove();
}
