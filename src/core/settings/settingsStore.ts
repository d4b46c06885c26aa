import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { DEFAULT_PRIVACY, type PrivacySettings } from './privacyRules';

interface Settings extends PrivacySettings {
  /** Push notifications on this device. */
  notifications: boolean;
}

interface SettingsState extends Settings {
  set(settings: Partial<Settings>): void;
}

const DEFAULTS: Settings = { ...DEFAULT_PRIVACY, notifications: true };

export const useSettingsStore = create<SettingsState>()(
  persist(
    (set) => ({
      ...DEFAULTS,
      set: (settings) => set(settings),
    }),
    {
      name: 'halu-settings',
      version: 2,
      storage: createJSONStorage(() => keyValueStore),
      partialize: ({ set: _, ...settings }): Settings => settings,
      migrate(stored) {
        const { defaultTimerSeconds: _, ...settings } = stored as Partial<Settings> & {
          defaultTimerSeconds?: unknown;
        };
        return { ...DEFAULTS, ...settings };
      },
    },
  ),
);

/** What the account's devices share of it. */
export function privacySnapshot(): PrivacySettings {
  const state = useSettingsStore.getState();
  return {
    readReceipts: state.readReceipts,
    typingIndicators: state.typingIndicators,
    lastSeen: state.lastSeen,
    showOnline: state.showOnline,
    defaultDisappearingSeconds: state.defaultDisappearingSeconds,
    notificationPreviews: state.notificationPreviews,
  };
}
