import type { Href } from 'expo-router';
import { clientStorage } from '@/core/auth/clientStorage';

/**
 * Stores a link that was opened without an account until the person has signed in. It has to
 * survive a restart, because the email that confirms a new account opens Halu again. It is
 * encrypted, because it can contain the code of an invitation.
 */

const KEY = 'halu.kept_link';
/**
 * After this time, the link is ignored. The person has probably forgotten it, or it was somebody
 * else.
 */
const KEPT_MS = 3600_000;

export function keepLink(href: Href): Promise<void> {
  return clientStorage.setItem(KEY, JSON.stringify({ href, until: Date.now() + KEPT_MS }));
}

/** Returns the stored link and deletes it. Returns null if there is none. */
export async function takeKeptLink(): Promise<Href | null> {
  const text = await clientStorage.getItem(KEY);
  if (!text) return null;
  await clientStorage.removeItem(KEY);
  const { href, until }: { href: Href; until: number } = JSON.parse(text);
  return Date.now() < until ? href : null;
}
