import { spellingsOf } from '@/core/foldText';

export interface MentionSegment {
  text: string;
  /** The mentioned person's name, spelled as in the list of names. Missing for plain text. */
  name?: string;
}

/** "@" and the start of a name, at the end of the typed text. */
const BEING_TYPED = /(^|\s)@([^\s@]{0,30})$/u;

/** After one of these, the name continues, so it is another one. Marks include vowel signs. */
const GOES_ON = /^[\p{L}\p{M}\p{N}_]/u;

/**
 * Empty after a bare "@", which already suggests everybody. Null while nobody is being mentioned.
 */
export const activeMentionQuery = (text: string): string | null =>
  BEING_TYPED.exec(text)?.[2] ?? null;

export const insertMention = (text: string, displayName: string): string =>
  text.replace(BEING_TYPED, (_, before: string) => `${before}@${displayName} `);

export function filterMentionCandidates<Person extends { displayName: string }>(
  people: Person[],
  query: string,
  limit = 6,
): Person[] {
  const beginnings = spellingsOf(query);
  const matches = ({ displayName }: Person) => {
    const name = displayName.toLowerCase();
    const parts = name === '' ? [] : [name, ...name.split(/\s+/)];
    return parts.some((part) => beginnings.some((beginning) => part.startsWith(beginning)));
  };
  return people.filter(matches).slice(0, limit);
}

/** Returns null when none of `names` is mentioned. */
export function mentionSegments(written: string, names: string[]): MentionSegment[] | null {
  if (!written.includes('@')) return null;
  // Stored names are in this Unicode form, but keyboards may use another one.
  const text = written.normalize();
  // Longer names first, so that "Ann Lee" is found before "Ann".
  const known = [...new Set(names)].filter(Boolean).sort((a, b) => b.length - a.length);
  const segments: MentionSegment[] = [];
  let end = 0;
  for (const { index } of text.matchAll(/(?<=^|\s)@/g)) {
    const name = index < end ? undefined : known.find((each) => standsAt(text, index + 1, each));
    if (!name) continue;
    if (index > end) segments.push({ text: text.slice(end, index) });
    end = index + 1 + name.length;
    segments.push({ text: text.slice(index, end), name });
  }
  if (end === 0) return null;
  return end < text.length ? [...segments, { text: text.slice(end) }] : segments;
}

function standsAt(text: string, start: number, name: string): boolean {
  const end = start + name.length;
  const isSame = text.slice(start, end).toLowerCase() === name.toLowerCase();
  return isSame && !GOES_ON.test(text.slice(end, end + 2));
}
