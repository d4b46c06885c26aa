/*
 * Moves a row with the finger and starts a reply if it is far enough to the right when the finger
 * lifts. One shared value holds the offset: the pan gesture writes it, and the styles of the row
 * and of the arrow read it without a React render.
 */
import type { ReactNode } from 'react';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { ReplyIcon } from './ReplyIcon';
import { replyIconLook, SWIPE_BACK_MS, SWIPE_REPLY_AT, swipeOffset } from './swipe';

interface SwipeToReplyProps {
  enabled: boolean;
  onReply: () => void;
  children: ReactNode;
}

/** A row that starts a reply to its message when it is swiped to the right. */
export function SwipeToReply({ enabled, onReply, children }: SwipeToReplyProps) {
  const offset = useSharedValue(0);
  // The pan starts after 14 to the right. Moving 14 to the left or 12 up or down first makes it
  // fail, which leaves vertical scrolling to the list.
  const pan = usePanGesture({
    enabled,
    activeOffsetX: 14,
    failOffsetX: -14,
    failOffsetY: [-12, 12],
    onUpdate: ({ translationX }) => {
      offset.set(swipeOffset(translationX));
    },
    // The offset is three quarters of the finger's way, so a reply needs about 75 of movement to
    // reach 56. The callback runs on the UI thread, and scheduleOnRN takes onReply back to the
    // JavaScript thread.
    onDeactivate: ({ canceled }) => {
      if (!canceled && offset.get() >= SWIPE_REPLY_AT) scheduleOnRN(onReply);
    },
    // Also runs after a cancelled gesture, so the row never stays displaced.
    onFinalize: () => {
      offset.set(withTiming(0, { duration: SWIPE_BACK_MS }));
    },
  });
  const rowStyle = useAnimatedStyle(() => ({ transform: [{ translateX: offset.get() }] }));
  const iconStyle = useAnimatedStyle(() => replyIconLook(offset.get()));

  return (
    <GestureDetector gesture={pan}>
      <Animated.View style={rowStyle}>
        <Animated.View style={[{ position: 'absolute', left: -34, top: 0, bottom: 0 }, iconStyle]}>
          <ReplyIcon />
        </Animated.View>
        {children}
      </Animated.View>
    </GestureDetector>
  );
}
