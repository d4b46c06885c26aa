import type { PressableProps } from 'react-native';

/** What opens the options of a message besides a long press: nothing on a phone. */
export const contextMenu = (_open: () => void): PressableProps => ({});
