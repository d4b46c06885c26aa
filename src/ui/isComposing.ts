/**
 * Whether a key belongs to a word that is being composed, such as the Enter that accepts a suggestion.
 * Safari ends the word before it reports that key, and marks it only with this code.
 */
export const isComposing = (key: globalThis.KeyboardEvent): boolean =>
  key.isComposing || key.keyCode === 229;
