/** Not needed in a browser, where the list would write the prop into the HTML of the page. */
export const TAPS_PAST_KEYBOARD = {};
