import { useEffect } from 'react';
import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { allowScreenCapture, preventScreenCapture } from '@/platform/system/screenCapture';
import { type Flags, withFlag } from './chatPrefsStore';

interface ScreenProtectionState {
  /** Chats of which no screenshots can be taken. */
  chats: Flags;
  set(conversationId: string, on: boolean): void;
}

export const useScreenProtectionStore = create<ScreenProtectionState>()(
  persist(
    (set) => ({
      chats: {},
      set: (conversationId, on) =>
        set((state) => {
          const chats = withFlag(state.chats, conversationId, on);
          return chats === state.chats ? state : { chats };
        }),
    }),
    { name: 'halu-screen-protection', storage: createJSONStorage(() => keyValueStore) },
  ),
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
