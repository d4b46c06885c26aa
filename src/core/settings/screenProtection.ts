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

/** Blocks screenshots and recordings while the chat is on the screen. */
export function useScreenProtection(conversationId: string | undefined, active: boolean): void {
  useEffect(() => {
    if (!conversationId || !active) return;
    const key = `chat-${conversationId}`;
    // Nothing to be done about a phone that refuses.
    preventScreenCapture(key).catch(() => {});
    return () => void allowScreenCapture(key).catch(() => {});
  }, [conversationId, active]);
}
