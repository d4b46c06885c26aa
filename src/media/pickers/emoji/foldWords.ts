/** Converts words to the form of the emoji tables, so that typed words can be found there. */
export const foldWords = (text: string): string =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[\u200b-\u200d]/g, '')
    .replaceAll('’', "'");
