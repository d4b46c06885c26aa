/*
 * Pins avatar colours and initials to exact values, including scripts with combining marks and
 * joined emoji.
 */
import { expect, test } from 'vitest';
import { initialsOf, toneFor } from './avatars';

test.each([
  ['', '#9C5B43'],
  ['abc', '#5E6B3A'],
  ['random', '#2F5F5F'],
  ['polygenelubricants', '#9C5B43'], // its hash is the smallest 32-bit integer
])('the avatar colour of "%s" is the same on every device', (text, tone) => {
  expect(toneFor(text)).toBe(tone);
});

// A single word gives two characters, as in "रवि", unless its first one already consists of
// several code points, as in "प्रिया".
test.each([
  ['', '?'],
  ['-- !!', '?'],
  ['design.team', 'DT'],
  ['x', 'X'],
  ['@handle', 'HA'],
  ['😀 smile', '😀S'],
  ['Asha (work) Rao', 'AW'],
  ['प्रिया', 'प्रि'],
  ['रवि', 'रवि'],
  ['ज्योति फ़ारूक़ी', 'जफ़'],
  ['🇮🇳 👩‍👩‍👧', '🇮🇳👩‍👩‍👧'],
])('the initials of "%s" are %s', (name, initials) => {
  expect(initialsOf(name)).toBe(initials);
});
