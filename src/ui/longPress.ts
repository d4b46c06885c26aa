import type { GestureResponderEvent, PressableProps } from 'react-native';

type LongPress = PressableProps['onLongPress'];

/** With what else does the same as a long press: nothing on a phone. */
export const longPress = (onLongPress: LongPress): PressableProps => ({ onLongPress });

/** A key or a screen reader has pressed: neither can press long, and gets at once what that gives. */
export const hasNoPointer = ({ nativeEvent }: GestureResponderEvent): boolean =>
  !('touches' in nativeEvent);
