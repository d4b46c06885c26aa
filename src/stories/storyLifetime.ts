/*
 * Sets a story's expiry 24 hours after its creation and measures the time left, so that a time
 * nobody can read counts as expired.
 */
import { toMillis } from '@/messages/format/times';

export const STORY_TTL_MS = 24 * 60 * 60_000;

export const expiresAtFor = (createdAtMs: number): string =>
  new Date(createdAtMs + STORY_TTL_MS).toISOString();

/** Returns 0 if the time can't be read. */
export const remainingMs = (expiresAt: string, now: number): number =>
  Math.max(0, toMillis(expiresAt) - now) || 0;

export const isExpired = (expiresAt: string, now: number): boolean =>
  remainingMs(expiresAt, now) === 0;
