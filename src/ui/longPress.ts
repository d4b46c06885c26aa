import type { PressableProps } from 'react-native';

type LongPress = PressableProps['onLongPress'];

/** With what else does the same as a long press: nothing on a phone. */
export const longPress = (onLongPress: LongPress): PressableProps => ({ onLongPress });
