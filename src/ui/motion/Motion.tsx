import type { ComponentProps } from 'react';
import { type Pressable, StyleSheet, type View, type ViewStyle } from 'react-native';
import type { Curve } from './curves';
import {
  EnginePressable,
  EngineView,
  type Keyframes,
  keyframeStyle,
  propertyList,
  timingFunction,
  useReducedMotion,
} from './engine';

interface Timing {
  /** In milliseconds. */
  duration: number;
  curve: Curve;
}

interface AnimationTiming extends Timing {
  forever?: boolean;
  /** Plays every second round backwards. */
  alternate?: boolean;
}

/**
 * Returns a style for a `MotionView` that plays `frames` as soon as the view appears. Create the
 * style once, outside of the component.
 */
export function animation(
  frames: Keyframes,
  { duration, curve, forever, alternate }: AnimationTiming,
): ViewStyle {
  return motionStyle({
    ...keyframeStyle(frames),
    animationDuration: `${duration}ms`,
    animationTimingFunction: timingOf(curve),
    animationFillMode: 'backwards',
    animationIterationCount: forever ? 'infinite' : 1,
    animationDirection: alternate ? 'alternate' : 'normal',
  });
}

/** Returns a style that animates later changes of `properties`. */
export function transition(
  properties: (keyof ViewStyle)[],
  { duration, curve }: Timing,
): ViewStyle {
  return motionStyle({
    transitionProperty: propertyList(properties),
    transitionDuration: `${duration}ms`,
    transitionTimingFunction: timingOf(curve),
  });
}

/** A style to add after an `animation`, which delays its start. */
export const startingAfter = (delayMs: number): ViewStyle => ({ animationDelay: `${delayMs}ms` });

/** A style to add after an `animation`, which changes its duration. */
export const lasting = (durationMs: number): ViewStyle => ({
  animationDuration: `${durationMs}ms`,
});

/**
 * A view that can be animated. It stays still if the person has set the device to reduce motion.
 */
export function MotionView({ style, ...props }: ComponentProps<typeof View>) {
  const isStill = useReducedMotion();
  return <EngineView {...props} style={isStill ? [style, STILL] : style} />;
}

type MotionPressableProps = Omit<ComponentProps<typeof Pressable>, 'style' | 'children'> &
  Pick<ComponentProps<typeof View>, 'style' | 'children'>;

export function MotionPressable({ style, ...props }: MotionPressableProps) {
  const isStill = useReducedMotion();
  return <EnginePressable {...props} style={isStill ? [style, STILL] : style} />;
}

const STILL = motionStyle({
  animationDuration: '0ms',
  animationDelay: '0ms',
  animationIterationCount: 1,
  transitionDuration: '0ms',
});

function timingOf(curve: Curve) {
  const steps = 24;
  const points = Array.from({ length: steps + 1 }, (_, i) => +curve(i / steps).toFixed(4));
  return timingFunction(points);
}

/** React Native's types know only some of these properties. */
function motionStyle(style: object): ViewStyle {
  return StyleSheet.create({ style }).style as ViewStyle;
}
