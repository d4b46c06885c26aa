/*
 * Checks with plain strings how a query is cut into words and which parts of a text are marked for
 * them.
 */
import { expect, test } from 'vitest';
import { highlightSegments, tokenize } from './searchRules';

test('a query is cut into its different words, marks included', () => {
  expect(tokenize('Hello, hello “WÖRLD” 50% हिन्दी 🎉')).toEqual(['hello', 'wörld', '50', 'हिन्दी']);
  expect(tokenize('a b c d e f g h i j')).toHaveLength(8);
  expect(tokenize('x'.repeat(70))).toEqual(['x'.repeat(64)]);
});

test.each([
  ['Hello world', 'wor', 'Hello [wor]ld'],
  ['Hello world', 'lo hello', '[Hello] world'],
  ['banana', 'ana an', 'b[anan]a'],
  ['Hello', '!?', 'Hello'],
  // The small form of this letter is longer.
  ['İstanbul', 'stan', 'İstanbul'],
  ['', 'a', ''],
])('%j searched for %j shows %j', (text, query, marked) => {
  // Brackets stand for marked segments, so one string shows the marks and also that no text was
  // lost. The overlapping hits in banana must join into one segment.
  const segments = highlightSegments(text, query);
  expect(segments.map((part) => (part.match ? `[${part.text}]` : part.text)).join('')).toBe(marked);
});
