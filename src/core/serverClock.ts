import { steadyNow } from '@/platform/system/steadyClock';

/** Answers tell whole seconds and need time to arrive: a smaller difference says nothing. */
const INACCURACY_MS = 5000;

/** By how much the backend's clock is ahead of this device's; null before the first answer. */
let aheadMs: number | null = null;
/** What this device's clock showed, by the last answer, when the steady one was at 0. */
let countedFrom = 0;

/** Messages expire by this time: a phone whose clock is wrong loses none and keeps none. */
export const serverNow = (): number => Date.now() + (aheadMs ?? 0);

/** The device's clock was set after the last answer of the backend. The next answer corrects it. */
export const wasClockSet = (): boolean =>
  aheadMs !== null && Math.abs(startOfCount() - countedFrom) >= INACCURACY_MS;

export const isServerTimeKnown = (): boolean => aheadMs !== null && !wasClockSet();

const listeners = new Set<() => void>();

/** Calls the listener at the first answer of the backend, and at the first one after the device's clock was set. */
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
