import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { APP_LOCK_TIMEOUTS } from './appLockRules';

interface AppLockState {
  enabled: boolean;
  timeoutSeconds: number;
  setEnabled(enabled: boolean): void;
  setTimeoutSeconds(seconds: number): void;
}

const DEFAULT_TIMEOUT_SECONDS = 60;

/** These settings belong to the device, and apply to all accounts on it. */
export const useAppLockStore = create<AppLockState>()(
  persist(
    (set) => ({
      enabled: false,
      timeoutSeconds: DEFAULT_TIMEOUT_SECONDS,

      setEnabled: (enabled) => set({ enabled }),
      setTimeoutSeconds(seconds) {
        const isOffered = APP_LOCK_TIMEOUTS.some((timeout) => timeout.seconds === seconds);
        set({ timeoutSeconds: isOffered ? seconds : DEFAULT_TIMEOUT_SECONDS });
      },
    }),
    {
      name: 'halu-app-lock',
      storage: createJSONStorage(() => keyValueStore),
      partialize: ({ enabled, timeoutSeconds }) => ({ enabled, timeoutSeconds }),
      // `startAppLock` reads the stored settings, and the first screen waits for it.
      skipHydration: true,
    },
  ),
);
