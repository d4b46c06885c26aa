/** Props for a `LegendList`, so that a tap reaches its row while the keyboard is open. */
export const TAPS_PAST_KEYBOARD = { keyboardShouldPersistTaps: 'handled' } as const;
