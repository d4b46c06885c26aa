/** So long after a press, the next may be the second of a double click, not meant for what is there. */
export const DOUBLE_PRESS_MS = 500;
