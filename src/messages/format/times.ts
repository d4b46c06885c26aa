/**
 * The time formats of the backend and this app. JavaScript engines disagree about other formats.
 */
const TIME = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d:\d\d)(?:\.(\d+))?(Z|[+-]\d\d:\d\d)$/;

type Time = string | null | undefined;

/** In milliseconds, with smaller fractions cut off. NaN for a missing or invalid time. */
export function toMillis(time: Time): number {
  const [, day, clock, fraction = '', zone] = TIME.exec(time ?? '') ?? [];
  return Date.parse(`${day}T${clock}.${fraction.slice(0, 3).padEnd(3, '0')}${zone}`);
}

/** An invalid time counts as earlier than all others. */
export function isAfter(first: Time, second: Time): boolean {
  const [firstMs, secondMs] = [toMillis(first), toMillis(second)];
  return firstMs > secondMs || (Number.isNaN(secondMs) && !Number.isNaN(firstMs));
}

/** Sorts the latest time first. */
export const compareDesc = (first: Time, second: Time): number =>
  sortingKey(second) - sortingKey(first);

/** Number to sort by. Computing it once per item avoids parsing the times at every comparison. */
export const sortingKey = (time: Time): number => toMillis(time) || 0;

/** The time in UTC with milliseconds. An invalid time is returned unchanged. */
export function toIso(time: string): string {
  const ms = toMillis(time);
  return Number.isNaN(ms) ? time : new Date(ms).toISOString();
}
