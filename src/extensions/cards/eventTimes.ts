import dayjs from 'dayjs';
import type { EventCard } from '@/core/storage/messageExt';
import { eventStart } from '@/messages/cards/event';

/** The time of an event, in the fields of the form that creates it. */
export interface EventPlan {
  /** Days from today. */
  day: number;
  /** Time of day, in minutes after midnight by the clock. */
  minute: number;
  hours: number;
  isAllDay: boolean;
}

export const EVENT_DAYS = Array.from({ length: 60 }, (_, day) => day);
export const EVENT_MINUTES = Array.from({ length: 48 }, (_, half) => half * 30);
export const EVENT_HOURS = [0.5, 1, 2, 3, 4];

export function proposePlan(now: number): EventPlan {
  const soon = dayjs(now).add(1, 'hour');
  const minute = soon.hour() * 60 + (soon.minute() < 30 ? 0 : 30);
  return { day: 0, minute, hours: 1, isAllDay: false };
}

export function timesOfPlan(
  { day, minute, hours, isAllDay }: EventPlan,
  now: number,
): Pick<EventCard, 'start' | 'end' | 'allDay'> {
  const midnight = dayjs(now).add(day, 'day').startOf('day');
  if (isAllDay) return { start: midnight.toISOString(), allDay: true };
  const start = atMinute(midnight, minute);
  return { start: start.toISOString(), end: start.add(hours * 60, 'minute').toISOString() };
}

/** Sets the clock time. Adding minutes to midnight would be wrong on days when clocks change. */
export const atMinute = (day: dayjs.Dayjs, minute: number): dayjs.Dayjs =>
  day.hour(Math.floor(minute / 60)).minute(minute % 60);

export function eventTimeText(event: EventCard): string {
  const { end, allDay } = event;
  const from = eventStart(event);
  if (allDay) return from.format('ddd, D MMM YYYY');
  const begin = from.format('ddd, D MMM · h:mm A');
  if (!end) return begin;
  return `${begin} – ${dayjs(end).format(from.isSame(end, 'day') ? 'h:mm A' : 'D MMM, h:mm A')}`;
}

/** An all-day event starts at midnight, but people can answer until the day is over. */
export const isEventPast = (event: EventCard, now: number): boolean =>
  (event.allDay ? eventStart(event).add(1, 'day') : dayjs(event.end ?? event.start)).isBefore(now);
