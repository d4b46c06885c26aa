import type { ComponentRef } from 'react';
import type { Modal } from 'react-native';
import { HaluDevice, nativeView } from '../haluDevice';

export type WindowRef = ComponentRef<typeof Modal>;

/** For the field that has the cursor in a window that has just opened. */
export function showKeyboard(window: WindowRef | null): void {
  // It may be closed again.
  if (window) HaluDevice.showKeyboard(nativeView(window)).catch(() => {});
}
