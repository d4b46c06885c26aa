import type { GestureResponderEvent, PressableProps } from 'react-native';

type LongPress = PressableProps['onLongPress'];

/**
 * Returns props that call `onLongPress`. In a browser, other inputs than a long press call it, too.
 */
export const longPress = (onLongPress: LongPress): PressableProps => ({ onLongPress });

/**
 * Whether a key or a screen reader caused the press. They can't press long, so such a press should
 * do the same as a long press.
 */
export const hasNoPointer = ({ nativeEvent }: GestureResponderEvent): boolean =>
  !('touches' in nativeEvent);
