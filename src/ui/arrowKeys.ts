import type { ViewProps } from 'react-native';

/**
 * Returns props for a list whose rows can be reached with the arrow keys. `_rows` is a CSS selector
 * for the rows. Phones need no props for that.
 */
export const arrowKeys = (_rows: string, _onLeave?: () => void): ViewProps => ({});
