/*
 * Puts the header and the controls over the stage of a call and hides them when nobody interacts.
 * Pointer movement, focus, taps and touches on the controls all call `poke`, which shows both and
 * starts the wait again. useOverlay holds this state and the timer. The two overlays share one
 * style, so they appear and disappear together.
 */
import { useEffect, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import Svg, { Defs, LinearGradient, Rect, Stop } from 'react-native-svg';
import { useT } from '@/i18n/translate';
import { cubicOut } from '@/ui/motion/curves';
import { MotionView, transition } from '@/ui/motion/Motion';
import type { ActiveCall } from '../callStore';
import { CallControls } from './CallControls';
import { type CallExit, CallHeader } from './CallHeader';
import { CallStage } from './CallStage';
import { callStatusText } from './callStatusText';

const HIDE_AFTER_MS = 5000;

/**
 * A call with video. The header and the controls are on top of it, and fade out until the next tap.
 */
export function StageLayout({ call, exit }: { call: ActiveCall; exit: CallExit }) {
  const t = useT();
  const { top, bottom } = useSafeAreaInsets();
  // Only a connected call hides its overlay. In other states, such as 'reconnecting', the status
  // text and the buttons stay visible.
  const { isShown, poke } = useOverlay(call.status === 'connected');
  const overlay = [styles.overlay, isShown ? fadesIn : fadesOut, !isShown && styles.hidden];

  // While hidden, the overlays let touches through, so a tap at their place reaches the Pressable
  // and brings them back instead of pressing an unseen button. The 76 and 104 added to the insets
  // are the room that CallStage keeps free for the header and the controls.
  return (
    <View style={styles.fill} onPointerMove={poke} onFocus={poke}>
      <Pressable
        accessible={false}
        tabIndex={-1}
        onPress={poke}
        style={[styles.fill, styles.stage]}
      >
        <CallStage call={call} clear={{ paddingTop: top + 76, paddingBottom: bottom + 104 }} />
      </Pressable>
      <MotionView style={[overlay, { top: 0, paddingTop: top }]}>
        <Shade edge="top" height={140} />
        <CallHeader title={call.peerName} detail={callStatusText(t, call)} exit={exit} />
      </MotionView>
      <MotionView style={[overlay, { bottom: 0, paddingBottom: bottom + 24 }]} onTouchStart={poke}>
        <Shade edge="bottom" height={160} />
        <CallControls call={call} />
      </MotionView>
    </View>
  );
}

function useOverlay(hides: boolean) {
  const [isShown, setShown] = useState(true);
  /** In whole seconds, so that a moving pointer doesn't render the screen all the time. */
  const [pokedAt, setPokedAt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: Each poke begins the wait anew.
  useEffect(() => {
    // Comes before the check of `hides`, so that an overlay that had faded out returns when the
    // call stops being connected.
    setShown(true);
    if (!hides) return;
    const timer = setTimeout(() => setShown(false), HIDE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [hides, pokedAt]);
  // Pokes at 12.1 s and 12.9 s both store 12, so the second one changes nothing and the timer
  // still ends at 17.1 s. The wait after the last poke can therefore be up to a second shorter
  // than HIDE_AFTER_MS.
  return { isShown, poke: () => setPokedAt(Math.floor(Date.now() / 1000)) };
}

/** Darkens an edge, so that texts and buttons stay readable on a bright video. */
function Shade({ edge, height }: { edge: 'top' | 'bottom'; height: number }) {
  // The stops run from dark to clear in both cases. For the bottom edge the direction is reversed,
  // from y 1 to y 0, so that the dark end lies at the edge. The gradient's id contains the edge,
  // because both shades can be in one document and need different ids.
  const [from, to] = edge === 'top' ? [0, 1] : [1, 0];
  return (
    <View style={[styles.shade, { height, [edge]: 0 }]}>
      <Svg aria-hidden width="100%" height="100%">
        <Defs>
          <LinearGradient id={`shade-${edge}`} x1={0} x2={0} y1={from} y2={to}>
            <Stop offset={0} stopColor="#000000" stopOpacity={0.7} />
            <Stop offset={1} stopColor="#000000" stopOpacity={0} />
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill={`url(#shade-${edge})`} />
      </Svg>
    </View>
  );
}

const fadesIn = transition(['opacity'], { duration: 180, curve: cubicOut });
const fadesOut = transition(['opacity'], { duration: 220, curve: cubicOut });

/**
 * `hidden` has to come after `overlay` in the style array, so that its opacity of 0 wins over the
 * 1.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  stage: { cursor: 'auto' },
  overlay: { position: 'absolute', left: 0, right: 0, opacity: 1 },
  hidden: { opacity: 0, pointerEvents: 'none' },
  shade: { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' },
});
