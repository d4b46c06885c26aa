import { useState } from 'react';
import type { PressableProps } from 'react-native';

type Listeners = Pick<PressableProps, 'onPressIn' | 'onPressOut' | 'onHoverIn' | 'onHoverOut'>;

/**
 * Reports whether a pressable is pressed or hovered. Pass it the returned `listeners`, which also
 * call the given ones.
 */
export function usePointerState(given: Listeners = {}) {
  const [isPressed, setPressed] = useState(false);
  const [isHovered, setHovered] = useState(false);
  const listeners: Listeners = {
    onPressIn(event) {
      setPressed(true);
      given.onPressIn?.(event);
    },
    onPressOut(event) {
      setPressed(false);
      given.onPressOut?.(event);
    },
    onHoverIn(event) {
      setHovered(true);
      given.onHoverIn?.(event);
    },
    onHoverOut(event) {
      setHovered(false);
      given.onHoverOut?.(event);
    },
  };
  return { isPressed, isHovered, listeners };
}
