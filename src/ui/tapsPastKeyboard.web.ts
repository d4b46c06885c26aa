/** In a browser every tap reaches its row, and the list would write the setting into the page. */
export const TAPS_PAST_KEYBOARD = {};
