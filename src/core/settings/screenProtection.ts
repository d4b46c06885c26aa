import { useEffect } from 'react';
import { create } from 'zustand';
import { keepPerAccount } from '@/core/auth/personalState';
import { allowScreenCapture, preventScreenCapture } from '@/platform/system/screenCapture';
import { type Flags, withFlag } from './chatPrefsStore';

interface ScreenProtectionState {
  /** Chats in which screenshots are blocked. */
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

/**
 * Blocks screenshots and recordings while a screen shows a chat or a secret. The key is the chat's
 * id or names the secret.
 */
export function useScreenProtection(key: string | undefined, active: boolean): void {
  useEffect(() => {
    if (!key || !active) return;
    // Ignore errors, because there is no other way if the phone refuses.
    preventScreenCapture(key).catch(() => {});
    return () => void allowScreenCapture(key).catch(() => {});
  }, [key, active]);
}
