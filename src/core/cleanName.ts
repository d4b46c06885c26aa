/** Control characters, and signs that turn the direction of what follows. */
const MARKS =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
  /[\0-\x1f\x7f-\x9f\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
const LINE_BREAKS = /[\t-\r\u2028\u2029]+/g;
/** Beside blanks, also those of Braille, and what only joins or fills. */
const SOMETHING_TO_SEE = /[^\s\u2800\p{Default_Ignorable_Code_Point}]/u;

/**
 * A typed or pasted name as others may see it: the backend takes no other (`is_name`). Empty when
 * there is nothing to see.
 */
export function cleanName(typed: string): string {
  const name = typed.replace(LINE_BREAKS, ' ').replace(MARKS, '').trim().normalize();
  return SOMETHING_TO_SEE.test(name) ? name : '';
}
