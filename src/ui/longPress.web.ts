import type { MouseEvent } from 'react';
import type { GestureResponderEvent, PressableProps } from 'react-native';
import type * as phone from './longPress';

/** The right mouse button and the menu key do the same. */
export const longPress: typeof phone.longPress = (onLongPress) => {
  if (!onLongPress) return {};
  return {
    onLongPress(event: GestureResponderEvent) {
      if ((event.nativeEvent as unknown as Event).type === 'touchstart') ignoreLettingGo();
      onLongPress(event);
    },
    onContextMenu(event: MouseEvent) {
      // Under a finger the long press itself has asked for it; for selected words the browser's own
      // menu is better.
      if (event.defaultPrevented || getSelection()?.isCollapsed === false) return;
      event.preventDefault();
      onLongPress(event as never);
    },
    // React Native's types do not know them all.
  } as PressableProps;
};

export const hasNoPointer: typeof phone.hasNoPointer = (event) => {
  // That of a key comes as it is.
  const { detail, pointerType } = (event.nativeEvent ?? event) as unknown as PointerEvent;
  // Firefox counts the clicks of a screen reader, too.
  return detail === 0 || pointerType === '';
};

/** Or the browser presses what the long press has just opened under the finger. */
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
