import type { MouseEvent } from 'react';
import type { GestureResponderEvent, PressableProps } from 'react-native';
import type * as phone from './longPress';

/** The right mouse button and the menu key do the same as a long press. */
export const longPress: typeof phone.longPress = (onLongPress) => {
  if (!onLongPress) return {};
  return {
    onLongPress(event: GestureResponderEvent) {
      if ((event.nativeEvent as unknown as Event).type === 'touchstart') ignoreLettingGo();
      onLongPress(event);
    },
    onContextMenu(event: MouseEvent) {
      // On a touchscreen, the long press has already been handled. For selected text, the browser's
      // own menu is better.
      if (event.defaultPrevented || getSelection()?.isCollapsed === false) return;
      event.preventDefault();
      onLongPress(event as never);
    },
    // React Native's types lack some of these props.
  } as PressableProps;
};

export const hasNoPointer: typeof phone.hasNoPointer = (event) => {
  // The event of a key press has no `nativeEvent`.
  const { detail, pointerType } = (event.nativeEvent ?? event) as unknown as PointerEvent;
  // In Firefox, `detail` also counts the clicks of a screen reader. These have no pointer type.
  return detail === 0 || pointerType === '';
};

/**
 * Ignores the release of the finger. Otherwise the browser clicks what the long press has just
 * opened under it.
 */
function ignoreLettingGo(): void {
  const letGo = new AbortController();
  const { signal } = letGo;
  const end = (event: Event) => {
    if (event.cancelable) event.preventDefault();
    letGo.abort();
  };
  addEventListener('touchend', end, { signal });
  addEventListener('touchcancel', end, { signal });
}
