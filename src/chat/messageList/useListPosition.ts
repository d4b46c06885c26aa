import type { LegendListRef } from '@legendapp/list/react-native';
import { type RefObject, useEffect, useRef } from 'react';
import type { LayoutChangeEvent } from 'react-native';

/**
 * Scrolls to the focused message, to a message that was just sent, and along with the keyboard. By
 * itself the list only follows its end while that is visible, and stays in place when older
 * messages load. Returns the `onLayout` listener of the list.
 */
export function useListPosition(
  list: RefObject<LegendListRef | null>,
  items: { id: string }[],
  focusMessageId: string | null | undefined,
  /** The last message that was sent on this device since the chat was opened. */
  sentId: string | null,
) {
  const height = useRef(0);
  const shownSentId = useRef<string | null>(null);
  const hasFocus = items.some(({ id }) => id === focusMessageId);

  useEffect(() => {
    if (focusMessageId && hasFocus && list.current) showInMiddle(list.current, focusMessageId);
  }, [list, focusMessageId, hasFocus]);

  useEffect(() => {
    // After a jump to an older message, the sent one is loaded again. Don't scroll to it twice.
    if (!sentId || sentId === shownSentId.current) return;
    shownSentId.current = sentId;
    list.current?.scrollToEnd({ animated: false });
  }, [list, sentId]);

  return ({ nativeEvent }: LayoutChangeEvent) => {
    const before = height.current;
    height.current = nativeEvent.layout.height;
    if (before === 0 || !list.current) return;
    const { isFollowingEnd, contentLength, scroll } = list.current.getState();
    // After a touch, the list doesn't follow its end by itself. Don't use its `distanceFromEnd`,
    // because on Android the list doesn't know its new height yet.
    const wasAtEnd = contentLength - scroll <= before + 1;
    // The keyboard moves the messages that are being read up, as it does with the end of the list.
    const offset = scroll + before - height.current;
    if (isFollowingEnd || wasAtEnd) void list.current.scrollToEnd({ animated: false });
    else void list.current.scrollToOffset({ offset, animated: false });
  };
}

async function showInMiddle(list: LegendListRef, key: string) {
  const { positionByKey, scroll, scrollLength } = list.getState();
  const distance = Math.abs((positionByKey(key) ?? 0) - scroll);
  // The rows in between have never been measured, so the first jump only comes close.
  if (distance > 2 * scrollLength)
    await list.scrollToKey({ key, viewPosition: 0.5, animated: false });
  await list.scrollToKey({ key, viewPosition: 0.5, animated: true });
}
