import type { ViewProps } from 'react-native';

/** Arrow keys walk from message to message. The phone does that by itself. */
export const arrowKeys = (_onLeave?: () => void): ViewProps => ({});
