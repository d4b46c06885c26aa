import type { Href } from 'expo-router';
import { clientStorage } from '@/core/auth/clientStorage';

/**
 * A link that was opened without an account waits for the sign-in. It is stored, as the mail that
 * confirms a new account opens Halu anew, and sealed, as it may hold the code of an invitation.
 */

const KEY = 'halu.kept_link';
/** Whoever signs in much later has not opened it, or has forgotten. */
const KEPT_MS = 3600_000;

export function keepLink(href: Href): Promise<void> {
  return clientStorage.setItem(KEY, JSON.stringify({ href, until: Date.now() + KEPT_MS }));
}

/** Gives it only once. */
export async function takeKeptLink(): Promise<Href | null> {
  const text = await clientStorage.getItem(KEY);
  if (!text) return null;
  await clientStorage.removeItem(KEY);
  const { href, until }: { href: Href; until: number } = JSON.parse(text);
  return Date.now() < until ? href : null;
}
