// @vitest-environment jsdom
import type { LegendListRef } from '@legendapp/list/react-native';
import { renderHook } from '@testing-library/react';
import type { LayoutChangeEvent } from 'react-native';
import { expect, test, vi } from 'vitest';
import { useListPosition } from './useListPosition';

const layout = (height: number) => ({ nativeEvent: { layout: { height } } }) as LayoutChangeEvent;

// With a height of 600, 2000 - 1400 = 600 still reaches the end, so the list scrolls to its end.
// At 1300, 700 is left, so the offset grows by the lost height: 1300 + 600 - 300 = 1600.
test.each([
  ['at the end', 1400, 'end'],
  ['a little above the end', 1300, 1600],
])('when the keyboard opens, a reader %s stays there', (_, scroll, target) => {
  // On Android, the list doesn't know its new height yet.
  const state = { contentLength: 2000, scroll, distanceFromEnd: 1400 - scroll };
  const scrollToOffset = vi.fn();
  const list = {
    // Not following the end, so the hook has to work out from the old height whether the reader
    // was there.
    getState: () => ({ ...state, isFollowingEnd: false }),
    scrollToOffset: ({ offset }: { offset: number }) => scrollToOffset(offset),
    scrollToEnd: () => scrollToOffset('end'),
  };
  const { result } = renderHook(() =>
    useListPosition({ current: list as unknown as LegendListRef }, [], null, null),
  );
  // The first layout only records the height; the second one scrolls, hence a single call.
  result.current(layout(600));
  result.current(layout(300));
  expect(scrollToOffset.mock.calls).toEqual([[target]]);
});
