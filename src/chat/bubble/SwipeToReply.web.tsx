/*
 * The browser's counterpart of the swipe row, built on plain touch events. Each touch is undecided
 * at first and then becomes either a swipe or something else, which it stays until the next touch.
 * The ref holds that decision, and the state holds the offset that is drawn.
 */
import { useRef, useState } from 'react';
import { type GestureResponderEvent, StyleSheet, View, type ViewStyle } from 'react-native';
import { quadInOut } from '@/ui/motion/curves';
import { MotionView, transition } from '@/ui/motion/Motion';
import { ReplyIcon } from './ReplyIcon';
import type * as phone from './SwipeToReply';
import { replyIconLook, SWIPE_BACK_MS, SWIPE_REPLY_AT, swipeOffset } from './swipe';

/** Handles touches itself, because the gesture package would double the chat's loading time. */
export const SwipeToReply: typeof phone.SwipeToReply = ({ enabled, onReply, children }) => {
  const [offset, setOffset] = useState(0);
  // A ref, because changing it needs no render. isOther starts as true, so moves are ignored until
  // a touch has begun while swiping is enabled.
  const touch = useRef({ x: 0, y: 0, isSwipe: false, isOther: true });

  function start({ nativeEvent }: GestureResponderEvent) {
    const { pageX: x = 0, pageY: y = 0 } = nativeEvent.touches[0] ?? {};
    touch.current = { x, y, isSwipe: false, isOther: !enabled };
  }

  // When the finger passes 14 to the right, x is reset to its current place, so the row starts
  // from 0 without a jump. A touch from 100 that turns into a swipe at 115 and ends at 195 gives
  // 80 * 0.75 = 60, enough for a reply.
  function move({ nativeEvent }: GestureResponderEvent) {
    const { x, y, isSwipe, isOther } = touch.current;
    const { pageX = 0, pageY = 0 } = nativeEvent.touches[0] ?? {};
    if (isSwipe) setOffset(swipeOffset(pageX - x));
    else if (isOther) return;
    else if (pageX - x < -14 || Math.abs(pageY - y) > 12) touch.current.isOther = true;
    else if (pageX - x > 14) touch.current = { x: pageX, y, isSwipe: true, isOther };
  }

  function end() {
    if (offset >= SWIPE_REPLY_AT) onReply();
    setOffset(0);
  }

  return (
    <MotionView
      onTouchStart={start}
      onTouchMove={move}
      onTouchEnd={end}
      onTouchCancel={() => setOffset(0)}
      style={[
        enabled && styles.scrollsOnlyUpAndDown,
        offset > 0 ? { transform: [{ translateX: offset }] } : springBack,
      ]}
    >
      {offset > 0 && (
        <View style={[styles.icon, replyIconLook(offset)]}>
          <ReplyIcon />
        </View>
      )}
      {children}
    </MotionView>
  );
};

/**
 * Applied only at offset 0, so the row follows the finger directly and is animated only on its way
 * back.
 */
const springBack = transition(['transform'], { duration: SWIPE_BACK_MS, curve: quadInOut });

const styles = StyleSheet.create({
  // React Native's types don't include `touchAction`.
  scrollsOnlyUpAndDown: { touchAction: 'pan-y' } as ViewStyle,
  icon: { position: 'absolute', left: -34, top: 0, bottom: 0, justifyContent: 'center' },
});
