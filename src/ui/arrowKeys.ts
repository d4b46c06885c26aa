import type { ViewProps } from 'react-native';

/** For a list: arrow keys walk between the rows that a selector names. The phone does that by itself. */
export const arrowKeys = (_rows: string, _onLeave?: () => void): ViewProps => ({});
