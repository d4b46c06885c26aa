import type { ReactNode } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import {
  GestureDetector,
  useExclusiveGestures,
  usePanGesture,
  usePinchGesture,
  useSimultaneousGestures,
  useTapGesture,
} from 'react-native-gesture-handler';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { CLOSE, moveBy, WHOLE, zoomAt } from './zoom';

interface ZoomableProps {
  /** Describes for screen readers what a tap does. */
  label: string;
  onTap: () => void;
  children: ReactNode;
}

/**
 * The photo is decoded for a box that is this many times larger than the screen, so that it stays
 * sharp when it is enlarged.
 */
const DETAIL = 3;

/** A photo in full screen. Two fingers or a double tap enlarge it, and one finger moves it. */
export function Zoomable({ label, onTap, children }: ZoomableProps) {
  const frame = useWindowDimensions();
  const zoom = useSharedValue(WHOLE);

  const pinch = usePinchGesture({
    onUpdate: ({ scaleChange, focalX, focalY }) => {
      zoom.set(zoomAt(zoom.get(), scaleChange, focalX, focalY, frame));
    },
  });
  const pan = usePanGesture({
    onUpdate: ({ changeX, changeY }) => {
      zoom.set(moveBy(zoom.get(), changeX, changeY, frame));
    },
  });
  const doubleTap = useTapGesture({
    numberOfTaps: 2,
    // Maximum time in ms between the taps. A single tap is recognised only after this time.
    maxDelay: 250,
    onActivate: ({ x, y }) => {
      const isWhole = zoom.get().scale === 1;
      zoom.set(withTiming(isWhole ? zoomAt(WHOLE, CLOSE, x, y, frame) : WHOLE));
    },
  });
  const tap = useTapGesture({ onActivate: () => scheduleOnRN(onTap) });
  const gesture = useSimultaneousGestures(pinch, pan, useExclusiveGestures(doubleTap, tap));

  const style = useAnimatedStyle(() => {
    const { scale, x, y } = zoom.get();
    return { transform: [{ translateX: x }, { translateY: y }, { scale: scale / DETAIL }] };
  });
  return (
    <GestureDetector gesture={gesture}>
      <View style={StyleSheet.absoluteFill}>
        <Animated.View style={[styles.box, style]}>{children}</Animated.View>
        <View
          accessible
          role="button"
          aria-label={label}
          accessibilityActions={[{ name: 'activate' }]}
          onAccessibilityAction={onTap}
          style={StyleSheet.absoluteFill}
        />
      </View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({
  // The box is centred on the screen.
  box: {
    position: 'absolute',
    width: `${100 * DETAIL}%`,
    height: `${100 * DETAIL}%`,
    left: `${-50 * (DETAIL - 1)}%`,
    top: `${-50 * (DETAIL - 1)}%`,
  },
});
