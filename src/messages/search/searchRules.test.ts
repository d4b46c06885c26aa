/*
 * Checks the search rules on plain strings, without any storage: how a query becomes words, which
 * parts of a text are marked for them, which excerpt a list shows and which result comes next.
 * Hindi and Bengali samples make sure that no cut or mark separates a letter from its signs.
 */
import { expect, test } from 'vitest';
import { highlightSegments, makeSnippet, stepResult, tokenize } from './searchRules';

test('a query is split into its different words, which keep their combining marks', () => {
  expect(tokenize('Hello, hello “WÖRLD” 50% हिन्दी 🎉')).toEqual(['hello', 'wörld', '50', 'हिन्दी']);
  expect(tokenize('a b c d e f g h i j')).toHaveLength(8);
  expect(tokenize('x'.repeat(70))).toEqual(['x'.repeat(64)]);
});

test.each([
  ['Hello world', 'wor', 'Hello [wor]ld'],
  ['Hello world', 'lo hello', '[Hello] world'],
  ['banana', 'ana an', 'b[anan]a'],
  ['Hello', '!?', 'Hello'],
  // Whole letters are marked, also in the other Unicode spelling.
  ['कि हिन्दी', 'क हिन', '[कि] [हिन्दी]'],
  ['चोप\u095cा जी', 'चोप\u0921\u093c', '[चोप\u0921\u093cा] जी'],
  ['চোপ\u09a1\u09bcা', 'চোপ\u09dc', '[চোপ\u09a1\u09bcা]'],
  // The lowercase form of this letter is longer, so nothing is marked.
  ['İstanbul', 'stan', 'İstanbul'],
  ['', 'a', ''],
])('in %j, a search for %j marks %j', (text, query, marked) => {
  const segments = highlightSegments(text, query);
  expect(segments.map((part) => (part.match ? `[${part.text}]` : part.text)).join('')).toBe(marked);
});

test('a snippet shows the first match', () => {
  const text = `${'a'.repeat(149)} Bridge ${'b'.repeat(100)}`;
  // The match is at 150, so the snippet starts 40 before it, at 110, and takes 80 characters, up
  // to 190.
  expect(makeSnippet(text, 'bridge')).toBe(`…${text.slice(110, 190)}…`);
  expect(makeSnippet(text, 'AAA')).toBe(`${text.slice(0, 40)}…`);
  expect(makeSnippet(text, 'x')).toBe(`${text.slice(0, 80)}…`);
  expect(makeSnippet('short', 'x')).toBe('short');
  const hindi = 'क्षि'.repeat(50);
  // Each क्षि has four code units. The cut at 161 falls back to 160, which leaves ten before the
  // match, and the 35 units that remain after it hold eight.
  expect(makeSnippet(`${hindi} पुल ${hindi}`, 'पुल')).toBe(
    `…${'क्षि'.repeat(10)} पुल ${'क्षि'.repeat(8)}…`,
  );
  expect(makeSnippet(hindi, 'x', 9)).toBe(`${'क्षि'.repeat(4)}…`);
});

test('stepping through the results starts with the newest and wraps around', () => {
  expect([stepResult(-1, 5, 'older'), stepResult(4, 5, 'older')]).toEqual([0, 0]);
  expect([stepResult(0, 5, 'newer'), stepResult(3, 0, 'newer')]).toEqual([4, -1]);
});
