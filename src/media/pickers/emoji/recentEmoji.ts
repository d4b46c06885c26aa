/*
 * Holds the recently used emoji in a store whose list is kept separately for each account.
 */
import { create } from 'zustand';
import { keepPerAccount } from '@/core/auth/personalState';

const MAX_RECENTS = 32;

/** The emoji that were used last, the newest first. */
export const useRecentEmoji = create<{ emojis: string[] }>()(() => ({ emojis: [] }));

const whenLoaded = keepPerAccount(useRecentEmoji, 'halu.emoji.recents', ['emojis']);

export async function loadRecentEmoji(): Promise<string[]> {
  await whenLoaded();
  return useRecentEmoji.getState().emojis;
}

/**
 * The new emoji goes in first and a Set keeps the first of two equals, so an older copy
 * disappears.
 */
export const rememberEmoji = (emoji: string): void =>
  useRecentEmoji.setState(({ emojis }) => ({
    emojis: [...new Set([emoji, ...emojis])].slice(0, MAX_RECENTS),
  }));
