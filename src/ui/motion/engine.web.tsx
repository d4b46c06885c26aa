import { type KeyboardEvent, useSyncExternalStore } from 'react';
import {
  Pressable,
  type PressableProps,
  StyleSheet,
  View,
  type ViewProps,
  type ViewStyle,
} from 'react-native';
import { longPress } from '../longPress';
import type { Keyframes } from './engine';

/** The browser runs the motions itself: reanimated would make the start half as heavy again. */
export const EngineView = View;

type EnginePressableProps = Omit<PressableProps, 'children'> & Pick<ViewProps, 'children'>;

/**
 * Adds what React Native's pressable lacks here: the space key on switches, Enter on links without
 * an address, deafness to held keys, what belongs to a long press, and room around small buttons.
 */
export function EnginePressable({ hitSlop, children, ...props }: EnginePressableProps) {
  const isSwitch = ['switch', 'radio', 'checkbox'].includes(props.role ?? '');
  const ownKey = isSwitch ? ' ' : props.role === 'link' ? 'Enter' : null;

  const onKeyDownCapture: PressableProps['onKeyDownCapture'] = (event) => {
    const { key, repeat, currentTarget } = event as unknown as KeyboardEvent<HTMLElement>;
    // A key that is still down from elsewhere, as after sending a form, presses nothing.
    const isHeld = repeat && (key === 'Enter' || key === ' ');
    if (key !== ownKey && !isHeld) return;
    event.stopPropagation();
    event.preventDefault();
    if (!isHeld) currentTarget.click();
  };

  return (
    <Pressable {...props} {...longPress(props.onLongPress)} onKeyDownCapture={onKeyDownCapture}>
      {Number(hitSlop) > 0 && (
        <View style={[StyleSheet.absoluteFill, { margin: -Number(hitSlop) }]} />
      )}
      {children}
    </Pressable>
  );
}

export const keyframeStyle = (frames: Keyframes) => ({ animationKeyframes: frames });
export const timingFunction = (points: number[]) => `linear(${points.join()})`;
export const propertyList = (properties: (keyof ViewStyle)[]) =>
  properties.join().replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

/** Fading would keep focus and the Escape key out of the layer for a quarter of a second. */
export const modalAnimation = 'none';

const reduced = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)');

export function useReducedMotion(): boolean {
  return useSyncExternalStore(subscribe, () => reduced?.matches ?? false);
}

function subscribe(onChange: () => void) {
  reduced?.addEventListener('change', onChange);
  return () => reduced?.removeEventListener('change', onChange);
}
