import type { MouseEvent } from 'react';
import type { PressableProps } from 'react-native';
import type * as phone from './contextMenu';

/** The right mouse button and the menu key. */
export const contextMenu: typeof phone.contextMenu = (open) => {
  const onContextMenu = (event: MouseEvent) => {
    // A long press on a touch screen, or selected words, for which the browser's own menu is better.
    if (event.defaultPrevented || getSelection()?.isCollapsed === false) return;
    event.preventDefault();
    open();
  };
  // React Native's types do not know it.
  return { onContextMenu } as PressableProps;
};
