import { type ComponentRef, type RefObject, useEffect, useState } from 'react';
import { Keyboard, type View } from 'react-native';

/** Returns the height of the view's lower part that the on-screen keyboard covers. */
export function useKeyboardOverlap(viewRef: RefObject<ComponentRef<typeof View> | null>): number {
  const [overlap, setOverlap] = useState(0);

  useEffect(() => {
    let measuring: ReturnType<typeof setTimeout> | undefined;
    // This event is repeated when the height of the keyboard changes.
    const shown = Keyboard.addListener('keyboardDidShow', ({ endCoordinates }) => {
      clearTimeout(measuring);
      // Wait a moment, because the window may shrink by itself to make room for the keyboard.
      measuring = setTimeout(() => {
        viewRef.current?.measureInWindow((_x, y, _width, height) => {
          setOverlap(Math.max(0, Math.round(y + height - endCoordinates.screenY)));
        });
      }, 60);
    });
    const hidden = Keyboard.addListener('keyboardDidHide', () => {
      clearTimeout(measuring);
      setOverlap(0);
    });
    return () => {
      clearTimeout(measuring);
      shown.remove();
      hidden.remove();
    };
  }, [viewRef]);

  return overlap;
}
