/*
 * Pins down how the channel model cleans handles, shortens counts and filters reaction counts.
 */
import { expect, test } from 'vitest';
import { formatCount, normalizeHandle, parseReactionCounts, suggestHandle } from './channelModel';

// The fourth name has no usable characters, so only the suffix remains. `__a__` shrinks to `a`,
// which is under three characters and gets the suffix too.
test.each([
  [' @Tech-News ', 'tech_news', 'tech_news'],
  ['@@My--Cool  Channel!', 'my_cool_channel', 'my_cool_channel'],
  ['__a__', '__a__', 'a_channel'],
  ['मौसम', '', '_channel'],
  ['X'.repeat(40), 'x'.repeat(32), 'x'.repeat(32)],
])(
  'typed into the handle field, %j becomes %j, and as a name it suggests %j',
  (text, typed, suggested) => {
    expect([normalizeHandle(text), suggestHandle(text)]).toEqual([typed, suggested]);
  },
);

// 999,999 must not become 1000K, and 1099 stays 1K.
test('large counts are shortened and always rounded down', () => {
  const counts = [
    -5,
    Number.NaN,
    999,
    1000,
    1099,
    1100,
    9999,
    12_345,
    999_999,
    1_250_000,
    25_600_000,
  ];
  expect(counts.map(formatCount).join(' ')).toBe('0 0 999 1K 1K 1.1K 9.9K 12K 999K 1.2M 25M');
});

// The long name has 17 characters, one over the limit.
test('reaction counts with a long name or without a positive number are dropped', () => {
  expect(parseReactionCounts({ '👍': 3, a: 0, b: -1, c: '2', ['x'.repeat(17)]: 5 })).toEqual({
    '👍': 3,
  });
  expect(parseReactionCounts(null)).toEqual({});
});
