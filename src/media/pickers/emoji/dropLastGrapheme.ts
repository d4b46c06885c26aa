/**
 * The text without its last character as people see it: an emoji goes as a whole, however many
 * parts it has; of an Indian letter with its signs goes one sign, as on the keyboard.
 */
export const dropLastGrapheme = (text: string): string =>
  text.replace(PICTURE.test(text) ? PICTURE : LAST, '');

/** With skin colour, flag letters and whatever is joined to it. */
const PICTURE =
  /\p{Extended_Pictographic}([\ufe0f\u{1f3fb}-\u{1f3ff}\u{e0020}-\u{e007f}]|\u200d\p{Extended_Pictographic})*$/u;
/** A flag, a key or a code point. */
const LAST = /([\u{1f1e6}-\u{1f1ff}]{2}|[#*\d]\ufe0f?\u20e3|.)$/su;
