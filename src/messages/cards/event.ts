import dayjs from 'dayjs';
import type { EventCard, EventRsvps } from '@/core/storage/messageExt';
import { isAfter } from '../format/times';
import { isObject, timeOf, trimmedTextOf } from '../format/untrusted';

export type EventAnswer = (typeof EVENT_ANSWERS)[number];

export const EVENT_ANSWERS = ['going', 'maybe', 'no'] as const;

export function parseEvent(value: unknown): EventCard | null {
  if (!isObject(value)) return null;
  const title = trimmedTextOf(value.title, 128);
  const start = timeOf(value.start);
  const end = timeOf(value.end);
  if (!title || !start) return null;
  return {
    title,
    start,
    end: isAfter(start, end) ? undefined : end,
    desc: trimmedTextOf(value.desc, 1000),
    place: trimmedTextOf(value.place, 200),
    allDay: value.allDay === true || undefined,
  };
}

/**
 * The start in this device's time zone. An all-day event is stored as midnight in the sender's time
 * zone, which is between 11:00 UTC on the day before and 10:00 UTC on the day itself. It has the
 * same date everywhere.
 */
export function eventStart({ start, allDay }: Pick<EventCard, 'start' | 'allDay'>): dayjs.Dayjs {
  if (!allDay) return dayjs(start);
  const within = dayjs(start).add(13, 'hour').toISOString();
  return dayjs(within.slice(0, 10));
}

/**
 * Returns null when a later answer is stored. People may change their answer even after the event.
 */
export function applyRsvp(
  rsvps: EventRsvps,
  answer: EventAnswer | null,
  userId: string,
  at: string,
): EventRsvps | null {
  const earlier = rsvps[userId];
  return earlier && earlier.at > at ? null : { ...rsvps, [userId]: { r: answer, at } };
}

/** The ids of the people who gave each answer. */
export function countRsvps(rsvps: EventRsvps): Record<EventAnswer, string[]> {
  const who = (answer: EventAnswer) =>
    Object.keys(rsvps).filter((userId) => rsvps[userId]?.r === answer);
  return { going: who('going'), maybe: who('maybe'), no: who('no') };
}
