import { requireNativeModule } from 'expo';
import { useEffect, useId } from 'react';

/** The native module of `expo-keep-awake`, which is part of `expo`. */
const system = requireNativeModule<{
  activate(tag: string): Promise<void>;
  deactivate(tag: string): Promise<void>;
}>('ExpoKeepAwake');

/**
 * Keeps the screen on while `isActive`, for work that would stop when the screen goes dark, because
 * Android then runs no timers of the app.
 */
export function useKeepAwake(isActive: boolean): void {
  const tag = useId();
  useEffect(() => {
    if (!isActive) return;
    // Both calls fail only while the app has no window, when there is no screen to keep on.
    system.activate(tag).catch(() => {});
    return () => void system.deactivate(tag).catch(() => {});
  }, [isActive, tag]);
}
