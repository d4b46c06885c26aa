import type { EventCard } from '@/core/storage/messageExt';
import { eventStart } from './event';

const CALENDAR = process.env.EXPO_PUBLIC_CALENDAR_URL || 'https://calendar.google.com';
const HOUR_MS = 3_600_000;

export function eventToIcs(event: EventCard, id: string, now = new Date()): string {
  const { start, end } = timesOf(event);
  const kind = event.allDay ? ';VALUE=DATE' : '';
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Halu//Messenger//EN',
    'BEGIN:VEVENT',
    `UID:${id}@halu`,
    `DTSTAMP:${compact(now)}`,
    `DTSTART${kind}:${start}`,
    `DTEND${kind}:${end}`,
    `SUMMARY:${escaped(event.title)}`,
    ...(event.desc ? [`DESCRIPTION:${escaped(event.desc)}`] : []),
    ...(event.place ? [`LOCATION:${escaped(event.place)}`] : []),
    'END:VEVENT',
    'END:VCALENDAR',
  ].join('\r\n');
}

/** Address that opens the event as a new entry in the web calendar. */
export function googleCalendarUrl(event: EventCard): string {
  const { start, end } = timesOf(event);
  const query = new URLSearchParams({
    action: 'TEMPLATE',
    text: event.title,
    dates: `${start}/${end}`,
    ...(event.desc && { details: event.desc }),
    ...(event.place && { location: event.place }),
  });
  return `${CALENDAR}/calendar/render?${query}`;
}

/** All-day events use the date that the chat shows, and end on the next day. */
function timesOf(event: EventCard): { start: string; end: string } {
  const { start, end, allDay } = event;
  if (allDay) {
    const day = eventStart(event);
    return { start: day.format('YYYYMMDD'), end: day.add(1, 'day').format('YYYYMMDD') };
  }
  const from = new Date(start);
  const to = end ? new Date(end) : new Date(from.getTime() + HOUR_MS);
  return { start: compact(from), end: compact(to) };
}

const compact = (time: Date) => time.toISOString().replace(/[:-]|\.\d{3}/g, '');

/**
 * Calendars accept all of these line breaks. Unescaped ones could add lines of the sender's choice.
 */
const escaped = (text: string) =>
  text
    .replace(/\\/g, '\\\\')
    .replace(/\r\n|[\n\r\v\f\x85\u2028\u2029]/g, '\\n')
    .replace(/[,;]/g, '\\$&');
