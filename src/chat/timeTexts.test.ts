/*
 * Pins the wording of times against a fixed NOW, passed in so that the results don't depend on
 * when the tests run. The cases sit on either side of each limit.
 */
import dayjs from 'dayjs';
import { expect, test } from 'vitest';
import { timerLabel } from '@/core/settings/disappearingTimer';
import { t } from '@/i18n/translate';
import { dayLabel, lastSeenText, listTime } from './timeTexts';

/** A Thursday, in this device's time zone. */
const NOW = dayjs('2026-03-05T10:00:30').valueOf();
/**
 * Text without an offset is read as local time, so the expected days and clock times hold in any
 * time zone.
 */
const at = (local: string) => dayjs(local).toISOString();

// Six days before NOW is 27 Feb at 10:00:30. One second later still gets a weekday, while that
// exact moment gets a date, because the comparison is strict.
test.each([
  ['2026-03-05T00:00', 'Today', '12:00 AM', 'Last seen today at 12:00 AM'],
  ['2026-03-04T23:59', 'Yesterday', 'Yesterday', 'Last seen yesterday at 11:59 PM'],
  ['2026-02-27T10:00:31', 'Friday', 'Fri', 'Last seen 27 Feb at 10:00 AM'],
  ['2026-02-27T10:00:30', 'Fri, 27 Feb', '27 Feb', 'Last seen 27 Feb at 10:00 AM'],
  ['2025-12-31T21:05', 'Wed, 31 Dec', '31 Dec', 'Last seen 31 Dec 2025 at 9:05 PM'],
])('the texts for %s depend on how long ago it is', (time, day, short, seen) => {
  expect(dayLabel(t, at(time), NOW)).toBe(day);
  expect(listTime(t, at(time), NOW)).toBe(short);
  expect(lastSeenText(t, at(time), NOW)).toBe(seen);
});

test('"last seen" counts minutes for up to an hour, then shows the time', () => {
  const seen = (time: string) => lastSeenText(t, at(time), NOW);
  // A time ahead of NOW gives negative minutes, here -4, which also count as "just now".
  expect(seen('2026-03-05T10:05')).toBe('Last seen just now');
  expect(seen('2026-03-05T09:59:31')).toBe('Last seen just now');
  // 59 minutes and 59 seconds are cut to 59, not rounded to 60.
  expect(seen('2026-03-05T09:00:31')).toBe('Last seen 59 min ago');
  expect(seen('2026-03-05T09:00:30')).toBe('Last seen today at 9:00 AM');
  expect(lastSeenText(t, 'soon', NOW)).toBeNull();
  expect(lastSeenText(t, null, NOW)).toBeNull();
  expect(listTime(t, undefined, NOW)).toBe('');
});

test('the timer for disappearing messages reads "Off" or its length', () => {
  // 5400 seconds are 1.5 hours, for which the rounded "2 h" is expected.
  expect([0, 300, 7_776_000, 5400].map((seconds) => timerLabel(t, seconds))).toEqual([
    'Off',
    '5 minutes',
    '90 days',
    '2 h',
  ]);
});
