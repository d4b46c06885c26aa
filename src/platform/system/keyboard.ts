import type { ComponentRef } from 'react';
import type { Modal } from 'react-native';
import { HaluDevice, nativeView } from '../haluDevice';

export type WindowRef = ComponentRef<typeof Modal>;

/** Shows the keyboard for the focused text field of a window that has just opened. */
export function showKeyboard(window: WindowRef | null): void {
  // Fails if the window is already closed.
  if (window) HaluDevice.showKeyboard(nativeView(window)).catch(() => {});
}
