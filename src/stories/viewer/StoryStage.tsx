/*
 * Turns touches on the story into moves. A transparent `DragArea` lies over the content and
 * reports the drag: `start` arms the hold timer, `follow` shifts the story and measures the speed,
 * and `release` asks `moveFor` what the touch meant. Data that only the end of the touch needs is
 * kept in a ref, and only the visible offset is state. Screen readers get the actions for next and
 * back instead of gestures.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Keyboard, StyleSheet } from 'react-native';
import { useT } from '@/i18n/translate';
import { Motion } from '@/theme/tokens';
import { type Drag, DragArea } from '@/ui/DragArea';
import { spring } from '@/ui/motion/curves';
import { MotionView, transition } from '@/ui/motion/Motion';
import { HOLD_MS, type Move, moveFor } from './viewerRules';

interface StoryStageProps {
  width: number;
  /** While the person is typing, a touch only hides the keyboard. */
  isTyping: boolean;
  onMove: (move: Move) => void;
  onHold: (isHeld: boolean) => void;
  children: ReactNode;
}

/** Shows the story, which follows a finger downwards, and handles taps, holds and swipes. */
export function StoryStage({ width, isTyping, onMove, onHold, children }: StoryStageProps) {
  const t = useT();
  const [offset, setOffset] = useState(0);
  const touch = useRef({ wasHeld: false, dy: 0, vy: 0, movedAt: 0 });
  const holdTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Without this, a timer still running when the stage goes away would report a hold that no
  // release ends.
  useEffect(() => () => clearTimeout(holdTimer.current), []);

  function start() {
    // Has to be read before the keyboard is dismissed. A touch that starts while typing counts as
    // held from the beginning, so a tap that hides the keyboard does not also change the story.
    touch.current = { wasHeld: isTyping, dy: 0, vy: 0, movedAt: performance.now() };
    Keyboard.dismiss();
    holdTimer.current = setTimeout(() => {
      touch.current.wasHeld = true;
      onHold(true);
    }, HOLD_MS);
  }

  function follow({ dy }: Drag) {
    const movedAt = performance.now();
    // Speed in points per millisecond since the last report. From 20 to 50 in 10 ms gives 3.
    // Reports less than 8 ms apart count as 8 ms, which also avoids dividing by zero.
    const vy = (dy - touch.current.dy) / Math.max(FRAME_MS, movedAt - touch.current.movedAt);
    touch.current = { ...touch.current, dy, vy, movedAt };
    // An upward drag has a negative `dy` and leaves the story in place.
    setOffset(Math.max(0, dy));
  }

  function release({ x, dx, dy }: Drag) {
    const { wasHeld, vy, movedAt } = touch.current;
    // No report arrives while the finger rests, so `vy` would still hold the speed from before the
    // rest.
    const isAtRest = performance.now() - movedAt > REST_MS;
    // `x - dx` is where the touch began. Ending at 100 after moving by -50 on a width of 300 gives
    // 150 / 300 = 0.5.
    const move = moveFor({ startShare: (x - dx) / width, dx, dy, vy: isAtRest ? 0 : vy, wasHeld });
    // When closing, the story stays where the finger left it instead of springing back first.
    if (move !== 'CLOSE') end();
    if (move) onMove(move);
  }

  function end() {
    clearTimeout(holdTimer.current);
    setOffset(0);
    onHold(false);
  }

  // Fades with the distance: 0.7 at an offset of 200, and no lower than 0.4 from 400 on.
  const opacity = 1 - 0.6 * Math.min(1, offset / 400);
  return (
    <>
      <MotionView
        style={[
          StyleSheet.absoluteFill,
          offset === 0 && springBack,
          { opacity, transform: [{ translateY: offset }] },
        ]}
      >
        {children}
      </MotionView>
      <DragArea
        onDragStart={start}
        onDrag={follow}
        onDragEnd={release}
        onDragCancel={end}
        accessible
        accessibilityLabel={t('stories.title')}
        role="group"
        accessibilityActions={[
          { name: 'NEXT', label: t('common.next') },
          { name: 'PREV', label: t('common.back') },
        ]}
        onAccessibilityAction={({ nativeEvent }) =>
          onMove(nativeEvent.actionName === 'PREV' ? 'PREV' : 'NEXT')
        }
        style={StyleSheet.absoluteFill}
      />
    </>
  );
}

/** The least time to assume between two moves, because the system can report several at once. */
const FRAME_MS = 8;
/** A finger that has not moved for this long has no speed. */
const REST_MS = 100;

/**
 * Used only while the offset is 0, so the story follows the finger directly and is animated only
 * on its way back.
 */
const springBack = transition(['transform', 'opacity'], spring(Motion.spring));
