import { expect, test } from 'vitest';
import { textMatcher } from './foldText';

test.each([
  ['রা\u09df', 'রা\u09af\u09bc'],
  ['চো\u09aa\u09dcা', 'চো\u09aa\u09a1\u09bcা'],
  ['CAF\u00c9', 'cafe\u0301'],
])('%s is found in each spelling, and with each spelling of the query', (one, other) => {
  for (const query of [one, ` ${other} `])
    for (const name of [one, `x ${other}`]) expect(textMatcher(query)(name)).toBe(true);
});

test('an empty query matches all texts, and others only the texts that contain them', () => {
  expect(['Asha', '', undefined].map(textMatcher(' '))).toEqual([true, true, true]);
  expect(['Asha', 'রাজা', undefined].map(textMatcher('রায'))).toEqual([false, false, false]);
});
