import { useEffect } from 'react';
import { create } from 'zustand';
import { keepPerAccount } from '@/core/auth/personalState';
import { allowScreenCapture, preventScreenCapture } from '@/platform/system/screenCapture';
import { type Flags, withFlag } from './chatPrefsStore';

interface ScreenProtectionState {
  /** Chats of which no screenshots can be taken. */
  chats: Flags;
  set(conversationId: string, on: boolean): void;
}

export const useScreenProtectionStore = create<ScreenProtectionState>()((set) => ({
  chats: {},
  set: (conversationId, on) =>
    set((state) => {
      const chats = withFlag(state.chats, conversationId, on);
      return chats === state.chats ? state : { chats };
    }),
}));

export const whenProtectionsLoaded = keepPerAccount(
  useScreenProtectionStore,
  'halu-screen-protection',
  ['chats'],
);

/** Blocks screenshots and recordings while this is on the screen: a chat, by its id, or a secret. */
export function useScreenProtection(key: string | undefined, active: boolean): void {
  useEffect(() => {
    if (!key || !active) return;
    // Nothing to be done about a phone that refuses.
    preventScreenCapture(key).catch(() => {});
    return () => void allowScreenCapture(key).catch(() => {});
  }, [key, active]);
}
