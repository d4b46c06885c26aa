import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { keepPerAccount } from '@/core/auth/personalState';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import type { NotificationLevel } from '../model/message';
import type { OwnStatus } from '../model/space';

export interface SpacesPrefs {
  messageDisplay: 'cozy' | 'compact';
  fontSize: number;
  timeFormat: '12h' | '24h';
  showMemberList: boolean;
  reduceMotion: boolean;
  roleColors: 'names' | 'dot' | 'off';
  revealSpoilers: boolean;
  /** "ptt": the microphone is on only while a key is held. */
  inputMode: 'voice' | 'ptt';
  pttKey: string;
  pttKeyLabel: string;
  noiseSuppression: boolean;
  echoCancellation: boolean;
  autoGainControl: boolean;
  inputDeviceId: string;
  outputDeviceId: string;
  joinMuted: boolean;
  /**
   * The last choice of mute and deafen, in a voice channel or outside. Applies at the next join.
   */
  idleMute: boolean;
  idleDeaf: boolean;
  soundEffects: boolean;
  myStatus: OwnStatus;
  customStatus: string;
  /** "auto", or the id of a theme. */
  spacesTheme: string;
  enterToSend: boolean;
  convertEmoticons: boolean;
  sendTyping: boolean;
  inlineImages: boolean;
  /** The notification level of spaces that the person creates or joins. */
  defaultNotify: NotificationLevel;
  suppressEveryone: boolean;
  suppressRoles: boolean;
  developerMode: boolean;
}

export const PREF_DEFAULTS: SpacesPrefs = {
  messageDisplay: 'cozy',
  fontSize: 15,
  timeFormat: '12h',
  showMemberList: true,
  reduceMotion: false,
  roleColors: 'names',
  revealSpoilers: false,
  inputMode: 'voice',
  pttKey: '`',
  pttKeyLabel: '`',
  noiseSuppression: true,
  echoCancellation: true,
  autoGainControl: true,
  inputDeviceId: 'default',
  outputDeviceId: 'default',
  joinMuted: false,
  idleMute: false,
  idleDeaf: false,
  soundEffects: true,
  myStatus: 'online',
  customStatus: '',
  spacesTheme: 'auto',
  enterToSend: true,
  convertEmoticons: true,
  sendTyping: true,
  inlineImages: true,
  defaultNotify: 'all',
  suppressEveryone: false,
  suppressRoles: false,
  developerMode: false,
};

interface SpacesPrefsState extends SpacesPrefs {
  set<Key extends keyof SpacesPrefs>(key: Key, value: SpacesPrefs[Key]): void;
  reset(): void;
}

/** Shared by all accounts on the device, except the status, which each account has for itself. */
export const useSpacesPrefs = create<SpacesPrefsState>()(
  persist(
    (set) => ({
      ...PREF_DEFAULTS,
      set: (key, value) => set({ [key]: value }),
      reset: () => set(PREF_DEFAULTS),
    }),
    {
      name: 'halu-spaces-prefs',
      storage: createJSONStorage(() => keyValueStore),
      partialize: ({ myStatus: _, customStatus: __, ...ofDevice }) => ofDevice,
    },
  ),
);

export const getPrefs = (): SpacesPrefsState => useSpacesPrefs.getState();

/**
 * Await this before changing a setting. Until then all settings read as the defaults, and a change
 * would store those.
 */
export const prefsAreLoaded = keepPerAccount(useSpacesPrefs, 'halu-spaces-prefs', [
  'myStatus',
  'customStatus',
]);
