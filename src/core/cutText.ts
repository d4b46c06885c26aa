import { CHARACTER } from '@/i18n/character';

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
