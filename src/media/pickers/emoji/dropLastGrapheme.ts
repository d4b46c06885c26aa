/**
 * Removes the last character as people see it. An emoji is removed as a whole, however many parts
 * it has. Of an Indian letter with signs, only the last sign is removed, as on the keyboard.
 */
export const dropLastGrapheme = (text: string): string =>
  text.replace(PICTURE.test(text) ? PICTURE : LAST, '');

/** An emoji with its skin colour, its flag letters and all emoji that are joined to it. */
const PICTURE =
  /\p{Extended_Pictographic}([\ufe0f\u{1f3fb}-\u{1f3ff}\u{e0020}-\u{e007f}]|\u200d\p{Extended_Pictographic})*$/u;
/** A flag, a key or a code point. */
const LAST = /([\u{1f1e6}-\u{1f1ff}]{2}|[#*\d]\ufe0f?\u20e3|.)$/su;
