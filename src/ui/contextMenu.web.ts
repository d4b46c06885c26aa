import type { MouseEvent } from 'react';
import type { PressableProps } from 'react-native';
import type * as phone from './contextMenu';

/** The right mouse button and the menu key. */
export const contextMenu: typeof phone.contextMenu = (onLongPress) => {
  const onContextMenu = (event: MouseEvent) => {
    // Under a finger the long press itself has asked for it; for selected words the browser's own
    // menu is better.
    if (!onLongPress || event.defaultPrevented || getSelection()?.isCollapsed === false) return;
    event.preventDefault();
    onLongPress(event as never);
  };
  // React Native's types do not know it.
  return { onContextMenu } as PressableProps;
};
