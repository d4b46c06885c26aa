/*
 * Counts as in the foreground for good, so listeners are never called.
 */
import type * as phone from './appState';

export const isInForeground: typeof phone.isInForeground = () => true;
export const onForegroundChange: typeof phone.onForegroundChange = () => () => {};
