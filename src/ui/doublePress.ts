/**
 * For this long after a press, the next one may be the second press of a double click. Then it is
 * not meant for what has just appeared there.
 */
export const DOUBLE_PRESS_MS = 500;
