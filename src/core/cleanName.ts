/** Control characters, and characters that change the direction of the text after them. */
const MARKS =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
  /[\0-\x1f\x7f-\x9f\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
const LINE_BREAKS = /[\t-\r\u2028\u2029]+/g;
/**
 * Matches a visible character. Spaces, the blank Braille character and characters that only join or
 * fill are invisible.
 */
const SOMETHING_TO_SEE = /[^\s\u2800\p{Default_Ignorable_Code_Point}]/u;

/**
 * Cleans a typed or pasted name, because the backend accepts only names in this form (`is_name`).
 * Returns an empty text if no character is visible.
 */
export function cleanName(typed: string): string {
  const name = typed.replace(LINE_BREAKS, ' ').replace(MARKS, '').trim().normalize();
  return SOMETHING_TO_SEE.test(name) ? name : '';
}
