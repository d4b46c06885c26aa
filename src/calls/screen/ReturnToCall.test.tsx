// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { usePathname } from 'expo-router';
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';
import { afterEach, expect, test, vi } from 'vitest';
import { RoomAtTop } from '@/ui/RoomAtTop';
import { type ActiveCall, useCallStore } from '../callStore';
import { ReturnToCall } from './ReturnToCall';

// Vitest moves this call above the imports, so ReturnToCall already gets the mock, and the test
// can choose the path.
vi.mock('expo-router', () => ({ usePathname: vi.fn() }));

/**
 * With no insets of its own, the page shows just the room that the bar takes.
 */
const INSETS = { top: 0, left: 0, right: 0, bottom: 0 };
const Chat = () => <p>{useSafeAreaInsets().top}</p>;

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test("the chat makes room for the call bar only after the call's screen has opened", () => {
  // The fake clock has to be in place before the component starts its timer.
  vi.useFakeTimers();
  const { rerender } = render(null);
  // Renders the same tree again, so the component keeps its state while the path changes.
  const roomAt = (path: string) => {
    vi.mocked(usePathname).mockReturnValue(path);
    rerender(
      <SafeAreaInsetsContext value={INSETS}>
        <ReturnToCall />
        <RoomAtTop>
          <Chat />
        </RoomAtTop>
      </SafeAreaInsetsContext>,
    );
    return screen.getByRole('paragraph').textContent;
  };
  roomAt('/chat');
  act(() => useCallStore.setState({ call: { id: 'call', status: 'calling' } as ActiveCall }));
  expect(roomAt('/chat')).toBe('0');
  expect(roomAt('/call/call')).toBe('0');
  // Goes well past the 300 ms wait.
  act(() => void vi.advanceTimersByTime(1000));
  expect(roomAt('/chat')).toBe('32');
});
