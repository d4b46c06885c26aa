/** A flag; or a sign with its marks, skin colours and tags, and whatever is joined to it. */
const CHARACTER =
  /[\u{1f1e6}-\u{1f1ff}]{2}|.(?:[\u094d\u09cd\u0c4d]\u200d?\p{L}|\u200d\p{Extended_Pictographic}|[\p{M}\p{Emoji_Modifier}\u{e0020}-\u{e007f}]|\u200c|\u200d)*/gsu;

/**
 * At most so many UTF-16 units, which is how fields and the backend count. A character as people see
 * it, an emoji or a cluster of Indian letters, stays whole or goes whole.
 */
export function cutText(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  for (const { 0: character, index } of text.matchAll(CHARACTER))
    if (index + character.length > maxLength) return text.slice(0, index);
  return text;
}
