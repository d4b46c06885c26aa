/*
 * Checks how a plan from the event form becomes start and end times, how these read, and when an
 * event counts as past.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { eventTimeText, isEventPast, proposePlan, timesOfPlan } from './eventTimes';

// The last test changes TZ, which would otherwise stay set.
afterEach(() => vi.unstubAllEnvs());

/**
 * Without a zone suffix this is local time, so the expected texts hold wherever the tests run.
 */
const at = (time: string) => new Date(`2027-03-${time}`).getTime();

// An hour after 14:40 is 15:40, which is rounded down to 3:30 PM. In the third case the end falls
// on the next day, so it needs its own date.
test.each([
  ['05T14:10', {}, 'Fri, 5 Mar · 3:00 PM – 4:00 PM'],
  ['05T14:40', { hours: 0.5 }, 'Fri, 5 Mar · 3:30 PM – 4:00 PM'],
  ['05T21:40', { day: 1, hours: 2 }, 'Sat, 6 Mar · 10:30 PM – 7 Mar, 12:30 AM'],
  ['05T14:10', { isAllDay: true }, 'Fri, 5 Mar 2027'],
])('an event planned at %s with %o shows the time %s', (time, changes, text) => {
  const times = timesOfPlan({ ...proposePlan(at(time)), ...changes }, at(time));
  expect(eventTimeText({ title: 'Tea', ...times })).toBe(text);
});

test('an event is past after its end or, without one, its start, and an all-day event after its day', () => {
  const iso = (time: string) => new Date(at(time)).toISOString();
  const start = iso('05T00:00');
  const events = [{}, { end: iso('05T13:00') }, { allDay: true as const }];
  const pastAt = (time: string) =>
    events.map((event) => isEventPast({ title: 'Tea', start, ...event }, at(time)));
  expect(pastAt('05T12:00')).toEqual([true, false, false]);
  expect(pastAt('05T23:59')).toEqual([true, true, false]);
  expect(pastAt('06T00:01')).toEqual([true, true, true]);
});

test.each(['Asia/Kolkata', 'Asia/Dubai', 'America/Los_Angeles', 'Pacific/Auckland'])(
  'an all-day event that was planned in any time zone has the same date in %s',
  (zone) => {
    const plan = { ...proposePlan(0), isAllDay: true };
    // Each sender's midnight is a different moment, yet all three mean 5 March.
    const sent = ['Asia/Kolkata', 'Pacific/Honolulu', 'Pacific/Auckland'].map((place) => {
      vi.stubEnv('TZ', place);
      return { title: 'Wedding', ...timesOfPlan(plan, new Date(2027, 2, 5, 12).getTime()) };
    });
    vi.stubEnv('TZ', zone);
    expect(sent.map(eventTimeText)).toEqual(Array(3).fill('Fri, 5 Mar 2027'));
    const isPastAt = (hour: number) =>
      sent.map((event) => isEventPast(event, new Date(2027, 2, 5, hour).getTime()));
    // Hour 25 rolls over to 1:00 on 6 March.
    expect([isPastAt(23), isPastAt(25)].flat()).toEqual([false, false, false, true, true, true]);
  },
);
