/*
 * Checks that an event gives the same times in a calendar file and in a web calendar link, and
 * that its text cannot break either format. Timed events are written in UTC, while all-day events
 * depend on the time zone of the device, so those tests set one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { eventToIcs, googleCalendarUrl } from './calendar';

// A time zone left in place would shift the dates of later tests.
afterEach(() => vi.unstubAllEnvs());

const now = new Date('2026-02-03T04:05:06.789Z');
/**
 * Half an hour before midnight, so the default length of one hour has to move the end to the next
 * date.
 */
const start = '2026-03-01T23:30:00.000Z';

test('an event becomes a calendar file', () => {
  const event = { title: 'Tea, cake; and\\or\nmore', start, desc: 'Bring a cup', place: 'Pune' };
  expect(eventToIcs(event, 'id', now).split('\r\n')).toEqual([
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Halu//Messenger//EN',
    'BEGIN:VEVENT',
    'UID:id@halu',
    'DTSTAMP:20260203T040506Z',
    'DTSTART:20260301T233000Z',
    'DTEND:20260302T003000Z',
    'SUMMARY:Tea\\, cake\\; and\\\\or\\nmore',
    'DESCRIPTION:Bring a cup',
    'LOCATION:Pune',
    'END:VEVENT',
    'END:VCALENDAR',
  ]);
});

test('line breaks in received text cannot add lines to the calendar file', () => {
  // The text lands between the breaks, so each of the eight kinds occurs once. The file has 11
  // lines without a description and a place, and one unescaped break would add another.
  const title = ['\r\n', '\r', '\n', '\v', '\f', '\x85', '\u2028', '\u2029'].join('ATTACH:x');
  const lines = eventToIcs({ title, start }, 'id', now).split(/[\r\n\v\f\x85\u2028\u2029]+/);
  expect(lines).toHaveLength(11);
});

test.each([
  ['Asia/Kolkata', '2026-03-04T18:30:00.000Z', '20260305', '20260306'],
  ['America/New_York', '2026-11-01T04:00:00.000Z', '20261101', '20261102'],
])('an all-day event in %s ends at the start of the next day', (zone, midnight, day, next) => {
  // Midnight in Kolkata is 18:30 UTC on the day before; 13 hours later it is 07:30 UTC on 5 March,
  // the right date. The day in New York lasts 25 hours, so adding 24 hours instead of a calendar
  // day would end the event on the date it started.
  vi.stubEnv('TZ', zone);
  const event = { title: 'x', start: midnight, allDay: true } as const;
  expect(eventToIcs(event, 'id')).toContain(
    `DTSTART;VALUE=DATE:${day}\r\nDTEND;VALUE=DATE:${next}\r\n`,
  );
  expect(new URL(googleCalendarUrl(event)).searchParams.get('dates')).toBe(`${day}/${next}`);
});

test('an event opens as a new entry in the web calendar', () => {
  // The title ends in half of a surrogate pair. URLSearchParams replaces it with U+FFFD, where
  // encodeURIComponent would throw.
  const event = {
    title: 'Tea & cake \ud83d',
    start,
    end: '2026-03-02T01:00:00.000Z',
    place: 'Pune',
  };
  expect(googleCalendarUrl(event)).toBe(
    'https://calendar.google.com/calendar/render?action=TEMPLATE&text=Tea+%26+cake+%EF%BF%BD' +
      '&dates=20260301T233000Z%2F20260302T010000Z&location=Pune',
  );
});
