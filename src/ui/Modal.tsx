import { useEffect, useState } from 'react';
// biome-ignore lint/style/noRestrictedImports: This is the one that waits.
import { type ModalProps, Modal as NativeModal } from 'react-native';
import { useCover } from '@/platform/system/cover';

let windows = 0;

/** A screen that is opened now would lie below it. */
export const hasOpenWindow = (): boolean => windows > 0;

/**
 * A window over the screen. One that opened now would lie over the app lock, so it waits for that
 * to go; one that was open before stays below it, with all that was typed in it.
 */
export function Modal({ visible = true, ...props }: ModalProps) {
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
  return <NativeModal {...props} visible={isOpen} />;
}
