/**
 * Converts words to the form that the emoji tables use, so that typed words can be found in them.
 */
export const foldWords = (text: string): string =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[\u200b-\u200d]/g, '')
    .replaceAll('’', "'");
