import { cutText } from '@/core/cutText';
import { CHARACTER } from '@/i18n/character';

export interface HighlightSegment {
  text: string;
  match: boolean;
}

const MAX_QUERY_TERMS = 8;
const MAX_TERM_LENGTH = 64;

/** The words to search for. Combining marks belong to the words, as in the search index. */
export function tokenize(text: string): string[] {
  const words =
    text
      .normalize('NFC')
      .toLowerCase()
      .match(/[\p{L}\p{N}\p{M}]+/gu) ?? [];
  return [...new Set(words.map((word) => word.slice(0, MAX_TERM_LENGTH)))].slice(
    0,
    MAX_QUERY_TERMS,
  );
}

/** Splits a text into parts that match the query and parts that don't. */
export function highlightSegments(written: string, query: string): HighlightSegment[] {
  // `tokenize` normalizes the query in the same way.
  const text = written.normalize();
  const lower = text.toLowerCase();
  // Some letters get longer in lowercase. Nothing is marked then, because the positions in both
  // texts differ.
  const terms = lower.length === text.length ? tokenize(query) : [];

  const isMatch = new Array<boolean>(text.length).fill(false);
  for (const term of terms)
    for (let at = lower.indexOf(term); at >= 0; at = lower.indexOf(term, at + term.length))
      isMatch.fill(true, at, at + term.length);

  const segments: HighlightSegment[] = [];
  // Marks whole characters, because a vowel sign without its letter would be drawn on a dotted
  // circle.
  for (const { 0: character, index } of text.matchAll(CHARACTER)) {
    const match = isMatch.slice(index, index + character.length).includes(true);
    const last = segments.at(-1);
    if (last?.match === match) last.text += character;
    else segments.push({ text: character, match });
  }
  return segments;
}

/** The part of a text around the first match, short enough for a list. */
export function makeSnippet(written: string, query: string, radius = 40): string {
  const text = written.normalize();
  if (text.length <= 2 * radius) return text;
  const lower = text.toLowerCase();
  const places = tokenize(query)
    .map((term) => lower.indexOf(term))
    .filter((at) => at >= 0);
  if (places.length === 0) return `${cutText(text, 2 * radius)}…`;
  const first = Math.min(...places);
  const start = cutText(text, Math.max(0, first - radius)).length;
  const rest = text.slice(start);
  const shown = cutText(rest, Math.min(first, radius) + radius);
  return `${start > 0 ? '…' : ''}${shown}${shown.length < rest.length ? '…' : ''}`;
}

/**
 * The index of the next result, starting with the newest. Wraps around in both directions. -1 when
 * there are no results.
 */
export function stepResult(index: number, count: number, direction: 'older' | 'newer'): number {
  if (count <= 0) return -1;
  if (index < 0) return 0;
  return (index + (direction === 'older' ? 1 : count - 1)) % count;
}
