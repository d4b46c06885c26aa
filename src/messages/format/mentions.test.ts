/*
 * Tests how a mention is recognized while being typed, completed with a chosen name, and found
 * again in the finished text.
 */
import { expect, test } from 'vitest';
import {
  activeMentionQuery,
  filterMentionCandidates,
  insertMention,
  mentionSegments,
} from './mentions';

// The limit of 30 counts code points, so 30 emoji pass although they take 60 UTF-16 units.
test.each([
  ['hi @', ''],
  ['hi @an', 'an'],
  ['hi\n@अ', 'अ'],
  [`@${'😀'.repeat(30)}`, '😀'.repeat(30)],
  [`@${'a'.repeat(31)}`, null],
  ['hi @an ', null],
  ['mail@an', null],
  ['hi @an@', null],
])('after typing %j, the search for a name to mention is %j', (text, query) => {
  expect(activeMentionQuery(text)).toBe(query);
});

// The name `$& $1` would be expanded if it were passed to `replace` as a string instead of being
// returned by a function.
test('a chosen name replaces what was typed of it', () => {
  expect(insertMention('hi @an', 'Ann Lee')).toBe('hi @Ann Lee ');
  expect(insertMention('hi\n@', '$& $1')).toBe('hi\n@$& $1 ');
  expect(insertMention('hi', 'Ann Lee')).toBe('hi');
});

// The empty name is not found even by the empty query, which matches all others.
test('people are found by the start of their first or last name', () => {
  const people = ['Ann Lee', '', 'Leela', 'Cleo'].map((displayName) => ({ displayName }));
  const found = (query: string, limit?: number) =>
    filterMentionCandidates(people, query, limit).map(({ displayName }) => displayName);
  expect(found('LE')).toEqual(['Ann Lee', 'Leela']);
  expect(found('ann l')).toEqual(['Ann Lee']);
  expect(found('nn')).toEqual([]);
  expect(found('', 2)).toEqual(['Ann Lee', 'Leela']);
});

test.each([
  ['hi @ann lee!', ['hi ', '@ann lee>Ann Lee', '!']],
  ['@Ann, @Ann', ['@Ann>Ann', ', ', '@Ann>Ann']],
  ['@Annie @Ann_ x@Ann', null],
  ['@रामा से', null],
  ['@राम, सुनो', ['@राम>राम', ', सुनो']],
  ['@a @Ann b', ['@a @Ann>a @Ann', ' b']],
  // Typed on a keyboard that writes this letter as one code point instead of two.
  ['@चोप\u095cा जी', ['@चोप\u0921\u093cा>चोप\u0921\u093cा', ' जी']],
  ['@', null],
])('finds the mentions in %j', (text, expected) => {
  const names = ['Ann', 'Ann Lee', '', 'Ann', 'राम', 'a @Ann', 'चोप\u0921\u093cा'];
  const segments = mentionSegments(text, names);
  expect(segments?.map((part) => (part.name ? `${part.text}>${part.name}` : part.text))).toEqual(
    expected ?? undefined,
  );
});
