import { cutText } from '@/core/cutText';
import { CHARACTER } from '@/i18n/character';

export interface HighlightSegment {
  text: string;
  match: boolean;
}

const MAX_QUERY_TERMS = 8;
const MAX_TERM_LENGTH = 64;

/** The words to look for. Marks belong to words, as in the search index. */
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

/** Cuts a text into what a query has found in it and what lies between. */
export function highlightSegments(written: string, query: string): HighlightSegment[] {
  // As `tokenize` spells the query.
  const text = written.normalize();
  const lower = text.toLowerCase();
  // Some letters grow when they become small: then no place in one text is a place in the other.
  const terms = lower.length === text.length ? tokenize(query) : [];

  const isMatch = new Array<boolean>(text.length).fill(false);
  for (const term of terms)
    for (let at = lower.indexOf(term); at >= 0; at = lower.indexOf(term, at + term.length))
      isMatch.fill(true, at, at + term.length);

  const segments: HighlightSegment[] = [];
  // By whole characters, because a vowel sign without its letter would be drawn on a dotted circle.
  for (const { 0: character, index } of text.matchAll(CHARACTER)) {
    const match = isMatch.slice(index, index + character.length).includes(true);
    const last = segments.at(-1);
    if (last?.match === match) last.text += character;
    else segments.push({ text: character, match });
  }
  return segments;
}

/** The part of a text that shows why it was found, on one line. */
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

/** Results begin with the newest. Both directions go round; -1 when there are none. */
export function stepResult(index: number, count: number, direction: 'older' | 'newer'): number {
  if (count <= 0) return -1;
  if (index < 0) return 0;
  return (index + (direction === 'older' ? 1 : count - 1)) % count;
}
