/*
 * Checks the end time that each mute choice gives and the two texts made from such an end,
 * `muteLabel` and `muteText`.
 */
import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { t } from '@/i18n/translate';
import { isMutedUntil, muteLabel, muteText, muteUntilFor } from './muteRules';

test('each choice for muting ends at its time', () => {
  const now = Date.parse('2024-01-01T00:00:00Z');
  expect(muteUntilFor('8h', now)).toBe('2024-01-01T08:00:00.000Z');
  expect(muteUntilFor('1w', now)).toBe('2024-01-08T00:00:00.000Z');
  expect(muteUntilFor('always', now)).toBe('infinity');
  expect(muteUntilFor('off', now)).toBeNull();
});

// An end on the same day shows only its time. The year 2087 is 61 years away, above the limit of
// 50, so it reads as endless. An end equal to `now` no longer mutes.
test.each([
  ['2026-03-05T21:07', 'Muted until 21:07', 'Muted until 9:07 PM'],
  ['2026-03-06T08:05', 'Muted until Fri 6 Mar 08:05', 'Muted until Fri 6 Mar, 8:05 AM'],
  ['2087-01-01T00:00', 'Muted', 'Muted'],
  ['2026-03-05T10:00', null, null],
])('a mute until %s reads %j', (end, label, text) => {
  // Neither time names a zone, so both are local and the texts are the same everywhere.
  const now = dayjs('2026-03-05T10:00').valueOf();
  const value = dayjs(end).toISOString();
  expect(isMutedUntil(value, now)).toBe(text !== null);
  expect(muteLabel(value, now)).toBe(label);
  expect(muteText(t, value, now)).toBe(text);
});

test('an endless mute reads "Muted", a missing or invalid one has no text', () => {
  expect([muteLabel('infinity'), muteText(t, 'infinity')]).toEqual(['Muted', 'Muted']);
  for (const none of [null, '', 'soon']) expect(muteText(t, none)).toBeNull();
});
