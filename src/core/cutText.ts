import { CHARACTER } from '@/i18n/character';

/**
 * Cuts a text to at most `maxLength` UTF-16 units, which is how text fields and the backend count.
 * Never splits a character as people see it, such as an emoji or a cluster of Indic letters.
 */
export function cutText(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  for (const { 0: character, index } of text.matchAll(CHARACTER))
    if (index + character.length > maxLength) return text.slice(0, index);
  return text;
}
