import type { PressableProps } from 'react-native';

/** What does the same as a long press: nothing on a phone. */
export const contextMenu = (_onLongPress: PressableProps['onLongPress']): PressableProps => ({});
