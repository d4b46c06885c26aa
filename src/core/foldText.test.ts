import { expect, test } from 'vitest';
import { nameMatcher } from './foldText';

test.each([
  ['রা\u09df', 'রা\u09af\u09bc', true],
  ['চো\u09aa\u09dcা', 'চো\u09aa\u09a1\u09bcা', true],
  [' CAF\u00c9 ', 'Le cafe\u0301', true],
  ['রায', 'রাজা', false],
  ['', 'Asha', true],
  ['a', undefined, false],
])('a search for %j in the name %j finds: %j', (query, name, isFound) => {
  expect(nameMatcher(query)(name)).toBe(isFound);
  if (name) expect(nameMatcher(query.normalize('NFD'))(name.normalize())).toBe(isFound);
});
