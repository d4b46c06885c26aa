const FORMS_BY_EMOJI = {
  '🙂': [':)', ':-)'],
  '😄': [':D', ':-D'],
  '🙁': [':(', ':-('],
  '😉': [';)', ';-)'],
  '😛': [':p', ':P', ':-p', ':-P'],
  '😮': [':o', ':O', ':-o', ':-O'],
  '😢': [":'("],
  '❤️': ['<3'],
  '😆': ['xD'],
};

const EMOJI_BY_FORM = new Map(
  Object.entries(FORMS_BY_EMOJI).flatMap(([emoji, forms]) => forms.map((form) => [form, emoji])),
);

/** Those that stand as a word of their own. A text with code in it stays as it is. */
export const convertEmoticons = (text: string): string =>
  text.includes('`') ? text : text.replace(/\S+/g, (word) => EMOJI_BY_FORM.get(word) ?? word);
