/*
 * Checks when typing signals are sent by recording each one in a list and moving a fake clock. The
 * fake clock also drives `Date.now()`, which the signal compares with the time of its last
 * announcement.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { typingSignal } from './typingSignal';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function typist() {
  const told: boolean[] = [];
  return { told, ...typingSignal((isTyping) => told.push(isTyping)) };
}

test('typing is announced every three seconds, and ends after four seconds without a key', () => {
  const { told, changed } = typist();
  changed('h');
  vi.advanceTimersByTime(1000);
  changed('he');
  vi.advanceTimersByTime(2500);
  expect(told).toEqual([true]);
  // This key comes 3500 ms after the first announcement, so it announces again and restarts the
  // four seconds.
  changed('hel');
  vi.advanceTimersByTime(3999);
  expect(told).toEqual([true, true]);
  vi.advanceTimersByTime(1);
  expect(told).toEqual([true, true, false]);
});

test('an emptied field ends the typing at once, and the next key begins it again', () => {
  const { told, changed, stop } = typist();
  changed('h');
  changed('');
  changed('h');
  expect(told).toEqual([true, false, true]);
  stop();
  // The second stop adds nothing, because `false` is only told after a `true`. Running all timers
  // shows that no idle timer is left.
  stop();
  vi.runAllTimers();
  expect(told).toEqual([true, false, true, false]);
});
