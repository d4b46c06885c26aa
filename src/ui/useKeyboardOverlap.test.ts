// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { Keyboard } from 'react-native';
import { expect, test, vi } from 'vitest';
import { useKeyboardOverlap } from './useKeyboardOverlap';

test('the overlap follows the height of the keyboard, and is 0 after the keyboard closes', () => {
  vi.useFakeTimers();
  const listeners = new Map<string, (event: unknown) => void>();
  vi.spyOn(Keyboard, 'addListener').mockImplementation((name, listener) => {
    listeners.set(name, listener as never);
    return { remove: () => listeners.delete(name) } as never;
  });
  const show = (screenY: number) =>
    listeners.get('keyboardDidShow')?.({ endCoordinates: { screenY } });
  const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));

  // The view reaches from 80 to 800.
  const measureInWindow = vi.fn((tell: (...frame: number[]) => void) => tell(0, 80, 390, 720));
  const view = { current: { measureInWindow } as never };
  const { result, unmount } = renderHook(() => useKeyboardOverlap(view));

  show(520);
  wait(30);
  // This second event replaces the waiting measurement of the first, so the 60 ms count from here
  // and 59 are too few. The view ends at 80 + 720 = 800, and 800 - 500 = 300.
  show(500);
  wait(59);
  expect(result.current).toBe(0);
  wait(1);
  expect(result.current).toBe(300);
  expect(measureInWindow).toHaveBeenCalledOnce();

  // 800 - 449.6 is 350.4, which is rounded to 350.
  show(449.6);
  wait(60);
  expect(result.current).toBe(350);

  // Closing cancels the measurement that still waits. Otherwise the overlap would become 400 a
  // moment later.
  show(400);
  act(() => listeners.get('keyboardDidHide')?.({}));
  expect(result.current).toBe(0);
  wait(60);
  expect(result.current).toBe(0);

  // A keyboard below the view gives 800 - 810 = -10, which is raised to 0.
  show(810);
  wait(60);
  expect(result.current).toBe(0);
  unmount();
  expect(listeners.size).toBe(0);
});
