/** Answers tell whole seconds and need time to arrive: a smaller difference says nothing. */
const INACCURACY_MS = 5000;

/** By how much the backend's clock is ahead of this device's; null before the first answer. */
let aheadMs: number | null = null;

/** Messages expire by this time: a phone whose clock is wrong loses none and keeps none. */
export const serverNow = (): number => Date.now() + (aheadMs ?? 0);

export const isServerTimeKnown = (): boolean => aheadMs !== null;

export function noticeServerTime(time: number): void {
  const difference = time - Date.now();
  aheadMs = Math.abs(difference) > INACCURACY_MS ? difference : 0;
}
