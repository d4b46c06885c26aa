import { useEffect, useRef, useState } from 'react';
// biome-ignore lint/style/noRestrictedImports: This is the one that waits.
import { type ModalProps, Modal as NativeModal } from 'react-native';
import { useCover } from '@/platform/system/cover';
import { showKeyboard, type WindowRef } from '@/platform/system/keyboard';
import { useWindowBackKey } from './useBackKey';

interface WindowProps extends ModalProps {
  /** Called for the back key or Escape. */
  onRequestClose: () => void;
}

let windows = 0;

/** Whether a window is open. A screen that is opened now would be hidden below it. */
export const hasOpenWindow = (): boolean => windows > 0;

/**
 * A window over the screen. While the app lock is shown, a new window waits, because it would
 * appear above the lock. A window that was already open stays below the lock and keeps what was
 * typed in it.
 */
export function Modal({ visible = true, onRequestClose, ...props }: WindowProps) {
  const window = useRef<WindowRef>(null);
  const isCovered = useCover((state) => state.cover !== null);
  const [wasOpen, setWasOpen] = useState(false);
  const isOpen = visible && (wasOpen || !isCovered);
  if (isOpen !== wasOpen) setWasOpen(isOpen);
  useEffect(() => {
    if (!visible) return;
    windows++;
    return () => {
      windows--;
    };
  }, [visible]);
  const onBackKey = useWindowBackKey(isOpen, onRequestClose);
  return (
    <NativeModal
      {...props}
      ref={window}
      visible={isOpen}
      onRequestClose={onBackKey}
      onShow={() => showKeyboard(window.current)}
    />
  );
}
