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

/** One or two letters for an avatar without a picture. */
export function initialsOf(name: string): string {
  const words = name
    .replace(/[()[\]{}'"·\-@._,|/\\!?:;&+*#]/g, ' ')
    .split(/\s+/)
    .filter(Boolean);
  const [first, second] = words.map((word) => [...word]);
  if (!first) return '?';
  const letters = second ? [first[0], second[0]] : first.slice(0, 2);
  return letters.join('').toUpperCase();
}
