import { create } from 'zustand';
import { keyValueStore } from '@/platform/storage/keyValueStore';

const KEY = 'halu.emoji.recents';
const MAX_RECENTS = 32;

/** The last ones first; null until they are read. They belong to the device, not to an account. */
export const useRecentEmoji = create<{ emojis: string[] | null }>()(() => ({ emojis: null }));

export async function loadRecentEmoji(): Promise<string[]> {
  const stored = useRecentEmoji.getState().emojis ?? (await readStored());
  useRecentEmoji.setState(({ emojis }) => ({ emojis: emojis ?? stored }));
  return stored;
}

export function rememberEmoji(emoji: string): void {
  const others = (useRecentEmoji.getState().emojis ?? []).filter((other) => other !== emoji);
  const emojis = [emoji, ...others].slice(0, MAX_RECENTS);
  useRecentEmoji.setState({ emojis });
  keyValueStore.setItem(KEY, JSON.stringify(emojis)).catch(() => {}); // Forgotten with this run.
}

async function readStored(): Promise<string[]> {
  try {
    const stored: unknown = JSON.parse((await keyValueStore.getItem(KEY)) ?? '[]');
    if (!Array.isArray(stored)) return [];
    return stored.filter((emoji) => typeof emoji === 'string').slice(0, MAX_RECENTS);
  } catch {
    return []; // What is damaged counts as nothing.
  }
}
