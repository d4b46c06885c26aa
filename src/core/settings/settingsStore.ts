import { create } from 'zustand';
import { keepPerAccount } from '@/core/auth/personalState';
import { DEFAULT_PRIVACY, mayBroadcastTyping, type PrivacySettings } from './privacyRules';

interface Settings extends PrivacySettings {
  /** Whether the person wants push notifications on this device. */
  notifications: boolean;
}

interface SettingsState extends Settings {
  set(settings: Partial<Settings>): void;
}

const DEFAULTS: Settings = { ...DEFAULT_PRIVACY, notifications: true };

export const useSettingsStore = create<SettingsState>()((set) => ({
  ...DEFAULTS,
  set: (settings) => set(settings),
}));

// Otherwise, the last person's choices about privacy and notifications would apply to the next one.
keepPerAccount(useSettingsStore, 'halu-settings', Object.keys(DEFAULTS) as (keyof Settings)[]);

/** Kept apart from the store above, because backups copy that one to other devices. */
const useKnownStore = create(() => ({ isKnown: false }));
keepPerAccount(useKnownStore, 'halu-privacy-known', ['isKnown']);

/**
 * Whether this device has ever loaded the account's privacy settings. Until then it shows nobody
 * that the person is online, is typing or has viewed a story, because that may be switched off.
 */
export const isPrivacyKnown = (): boolean => useKnownStore.getState().isKnown;
export const notePrivacyKnown = (): void => useKnownStore.setState({ isKnown: true });

/** Whether others may see that the person is typing, in chats and in spaces. */
export const mayShowTyping = (): boolean =>
  isPrivacyKnown() && mayBroadcastTyping(privacySnapshot());

/** The settings that all devices of the account share. */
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
