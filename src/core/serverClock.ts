import { steadyNow } from '@/platform/system/steadyClock';

/** Ignore smaller differences, because responses contain whole seconds and need time to arrive. */
const INACCURACY_MS = 5000;

/** How far the backend's clock is ahead of this device's. Null before the first response. */
let aheadMs: number | null = null;
/**
 * The time on this device's clock when the steady clock was at 0, computed at the last response.
 */
let countedFrom = 0;

/**
 * The current time on the backend's clock. Messages expire by it, so that a phone with a wrong
 * clock deletes them neither too early nor too late.
 */
export const serverNow = (): number => Date.now() + (aheadMs ?? 0);

/**
 * Whether the device's clock was set after the backend's last response. The next response corrects
 * the time.
 */
export const wasClockSet = (): boolean =>
  aheadMs !== null && Math.abs(startOfCount() - countedFrom) >= INACCURACY_MS;

export const isServerTimeKnown = (): boolean => aheadMs !== null && !wasClockSet();

const listeners = new Set<() => void>();

/**
 * Calls the listener at the backend's first response, and at the first one after the device's clock
 * was set.
 */
export function onServerTimeKnown(listener: () => void): void {
  listeners.add(listener);
}

export function noticeServerTime(time: number): void {
  const wasKnown = isServerTimeKnown();
  const difference = time - Date.now();
  aheadMs = Math.abs(difference) > INACCURACY_MS ? difference : 0;
  countedFrom = startOfCount();
  if (!wasKnown) for (const listener of listeners) listener();
}

const startOfCount = (): number => Date.now() - steadyNow();
