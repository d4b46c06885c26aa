/** Words as the tables hold them; what a person types is folded too, and then found in them. */
export const foldWords = (text: string): string =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[\u200b-\u200d]/g, '')
    .replaceAll('’', "'");
