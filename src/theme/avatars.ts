import { CHARACTER } from '@/i18n/character';

export const AvatarTones = [
  '#9C5B43',
  '#3F5A73',
  '#5E6B3A',
  '#6B4A5E',
  '#7A5A2E',
  '#2F5F5F',
  '#4D4A73',
  '#7D4B3B',
] as const;

/** The same user id or name has the same colour on every device. */
export function toneFor(text: string): string {
  let hash = 0;
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 31) + text.charCodeAt(i)) | 0;
  return AvatarTones[Math.abs(hash) % AvatarTones.length] ?? AvatarTones[0];
}

/** Returns one or two letters for an avatar without a photo. */
export function initialsOf(name: string): string {
  const [first, second] = name
    .replace(/[()[\]{}'"·\-@._,|/\\!?:;&+*#]/g, ' ')
    .split(/\s+/)
    .filter(Boolean);
  if (!first) return '?';
  if (second) return (initialOf(first) + initialOf(second)).toUpperCase();
  const [letter = '', next = ''] = first.match(CHARACTER) ?? [];
  // A letter with marks, as in "श्री", is as wide as two letters.
  return ([...letter].length > 1 ? letter : letter + next).toUpperCase();
}

/**
 * Returns the first letter of a word, or a whole emoji. The letter's vowel sign is left out,
 * because two letters with vowel signs don't fit.
 */
const initialOf = (word: string): string =>
  (/^\p{L}[\u093c\u09bc\u0a3c\u0abc\u0b3c]?/u.exec(word) ?? word.match(CHARACTER))?.[0] ?? '';
