/*
 * Checks that times are parsed, compared and converted to UTC, and that invalid ones are handled
 * without throwing.
 */
import { expect, test } from 'vitest';
import { compareDesc, isAfter, toIso } from './times';

// Fractions are cut, not rounded: .123999 becomes .123. Month 13 fits the pattern, but
// `Date.parse` gives NaN for it, so the text comes back unchanged.
test.each([
  ['2025-03-01 10:20:30.123999+00:00', '2025-03-01T10:20:30.123Z'],
  ['2025-03-01T15:50:30.5+05:30', '2025-03-01T10:20:30.500Z'],
  ['2025-03-01T10:20:30Z', '2025-03-01T10:20:30.000Z'],
  ['2025-13-01T10:20:30Z', '2025-13-01T10:20:30Z'],
  ['March 7', 'March 7'],
  ['', ''],
])('"%s" is converted to %s', (text, iso) => {
  expect(toIso(text)).toBe(iso);
});

test('an invalid time counts as earlier than all others and is sorted last', () => {
  const [early, late] = ['2025-03-01T10:00:00Z', '2025-03-01T10:00:01Z'];
  expect([isAfter(late, early), isAfter(early, late), isAfter(early, early)]).toEqual([
    true,
    false,
    false,
  ]);
  expect([isAfter('x', early), isAfter(early, 'x'), isAfter('x', null)]).toEqual([
    false,
    true,
    false,
  ]);
  expect(['x', early, '', late].sort(compareDesc)).toEqual([late, early, 'x', '']);
});
