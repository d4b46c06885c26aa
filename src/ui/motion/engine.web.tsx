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

/**
 * The browser runs the animations itself, because reanimated would make the code that is loaded at
 * the start half as large again.
 */
export const EngineView = View;

type EnginePressableProps = Omit<PressableProps, 'children'> & Pick<ViewProps, 'children'>;

/**
 * Adds what React Native's pressable lacks in a browser: the space key for switches, Enter for
 * links without an address, ignoring held keys, other inputs for a long press, and the larger press
 * area of `hitSlop`.
 */
export function EnginePressable({ hitSlop, children, ...props }: EnginePressableProps) {
  const isSwitch = ['switch', 'radio', 'checkbox'].includes(props.role ?? '');
  const ownKey = isSwitch ? ' ' : props.role === 'link' ? 'Enter' : null;

  const onKeyDownCapture: PressableProps['onKeyDownCapture'] = (event) => {
    const { key, repeat, currentTarget } = event as unknown as KeyboardEvent<HTMLElement>;
    // Ignore a key that was pressed elsewhere and is still held, for example after sending a form.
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

/**
 * With a fade, the window would get the focus and the Escape key a quarter of a second too late.
 */
export const modalAnimation = 'none';

const reduced = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)');

export function useReducedMotion(): boolean {
  return useSyncExternalStore(subscribe, () => reduced?.matches ?? false);
}

function subscribe(onChange: () => void) {
  reduced?.addEventListener('change', onChange);
  return () => reduced?.removeEventListener('change', onChange);
}
