/**
 * Whether a key belongs to a word that is being composed, such as the Enter that accepts a
 * suggestion. Safari ends the word before it reports that key, and marks the key only with the code
 * 229.
 */
export const isComposing = (key: globalThis.KeyboardEvent): boolean =>
  key.isComposing || key.keyCode === 229;
