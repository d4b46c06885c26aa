/**
 * Matches one visible character: a flag, or a letter or emoji with its marks, skin tone, tags and
 * everything that is joined to it. In Indian scripts, that is a cluster of letters with its vowel
 * sign.
 */
export const CHARACTER =
  /[\u{1f1e6}-\u{1f1ff}]{2}|.(?:[\u094d\u09cd\u0acd\u0b4d\u0c4d\u0ccd\u0d4d]\u200d?\p{L}|\u200d\p{Extended_Pictographic}|[\p{M}\p{Emoji_Modifier}\u{e0020}-\u{e007f}]|\u200c|\u200d)*/gsu;

/** A letter of Urdu, Arabic or another script that is read from right to left. */
export const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
