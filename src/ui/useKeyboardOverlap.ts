import { type ComponentRef, type RefObject, useEffect, useState } from 'react';
import { Keyboard, type View } from 'react-native';

/** How much of the view's lower end the on-screen keyboard covers. */
export function useKeyboardOverlap(viewRef: RefObject<ComponentRef<typeof View> | null>): number {
  const [overlap, setOverlap] = useState(0);

  useEffect(() => {
    let measuring: ReturnType<typeof setTimeout> | undefined;
    // Comes again when the keyboard changes its height.
    const shown = Keyboard.addListener('keyboardDidShow', ({ endCoordinates }) => {
      clearTimeout(measuring);
      // The window may make room for the keyboard by itself; that takes a moment.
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
