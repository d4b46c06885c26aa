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

/** Replaces emoticons that are whole words. A text with code in it stays unchanged. */
export const convertEmoticons = (text: string): string =>
  text.includes('`') ? text : text.replace(/\S+/g, (word) => EMOJI_BY_FORM.get(word) ?? word);
