/**
 * Indic letters that keyboards write as one character or as two. Unicode's normal forms have two,
 * so normalizing never leads back to the one character.
 */
const JOINED =
  '\u0958\u0959\u095a\u095b\u095c\u095d\u095e\u095f\u09dc\u09dd\u09df\u0a33\u0a36\u0a59\u0a5a\u0a5b\u0a5e\u0b5c\u0b5d';

/**
 * Prepares a text for comparisons. Ignores case, and that keyboards write some letters in two ways.
 */
export const foldText = (text: string): string => text.normalize().toLowerCase();

/**
 * Returns a function that checks whether a text contains the query. An empty query matches all.
 * Only the query is normalized, because that would take too long on a phone for thousands of names.
 */
export function textMatcher(query: string): (text?: string | null) => boolean {
  const spellings = spellingsOf(query.trim());
  return (text) => {
    const lower = text?.toLowerCase() ?? '';
    return spellings.some((spelling) => lower.includes(spelling));
  };
}

/** The ways in which keyboards write a text, in lower case. Mostly there is only one. */
export function spellingsOf(text: string): string[] {
  const folded = foldText(text);
  const joined = [...JOINED].reduce((all, sign) => all.replaceAll(sign.normalize(), sign), folded);
  return [...new Set([folded, folded.normalize('NFD'), joined])];
}
