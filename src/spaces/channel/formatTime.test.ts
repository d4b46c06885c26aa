/*
 * Checks both time formats, and that today and yesterday go by calendar day.
 */
import { expect, test } from 'vitest';
import { t } from '@/i18n/translate';
import { formatTime } from './formatTime';

test.each([
  ['2026-03-05T09:05', '24h', false, '09:05'],
  ['2026-03-05T00:00', '12h', true, 'Today at 12:00 AM'],
  ['2026-03-04T23:59', '12h', true, 'Yesterday at 11:59 PM'],
  ['2026-03-03T23:59', '24h', true, '03/03/2026 23:59'],
] as const)('%s on the morning of 5 March (%s)', (iso, timeFormat, long, text) => {
  // Neither time names a zone, so both are read as local and the cases hold anywhere.
  const now = new Date('2026-03-05T10:00').getTime();
  expect(formatTime({ t, timeFormat, now }, iso, long)).toBe(text);
});
