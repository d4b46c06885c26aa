/*
 * Checks the limit of `atMost` with fake timers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { atMost } from './atMost';

afterEach(() => void vi.useRealTimers());

test('calls over the limit are combined into one, which runs as soon as the limit allows', () => {
  vi.useFakeTimers();
  const start = Date.now();
  const doneAt: number[] = [];
  const ask = atMost(2, 1000, () => doneAt.push(Date.now() - start));
  // The calls come at 0, 600, 800 and 900. The last two share one run at 1000, when the first run
  // leaves the window.
  for (const pause of [0, 600, 200, 100]) {
    vi.advanceTimersByTime(pause);
    ask();
  }
  vi.advanceTimersByTime(5000);
  expect(doneAt).toEqual([0, 600, 1000]);
  ask();
  ask();
  expect(doneAt).toHaveLength(5);
});
