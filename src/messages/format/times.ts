/** As the backend and this app write them. Of other forms, each engine makes something else. */
const TIME = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d:\d\d)(?:\.(\d+))?(Z|[+-]\d\d:\d\d)$/;

type Time = string | null | undefined;

/** In milliseconds, cut and not rounded; NaN when there is no time or none that can be read. */
export function toMillis(time: Time): number {
  const [, day, clock, fraction = '', zone] = TIME.exec(time ?? '') ?? [];
  return Date.parse(`${day}T${clock}.${fraction.slice(0, 3).padEnd(3, '0')}${zone}`);
}

/** A time that cannot be read is earlier than all others. */
export function isAfter(first: Time, second: Time): boolean {
  const [firstMs, secondMs] = [toMillis(first), toMillis(second)];
  return firstMs > secondMs || (Number.isNaN(secondMs) && !Number.isNaN(firstMs));
}

/** For sorting, the latest first. */
export const compareDesc = (first: Time, second: Time): number =>
  sortingKey(second) - sortingKey(first);

/** To read many times once instead of at every comparison. */
export const sortingKey = (time: Time): number => toMillis(time) || 0;

/** In UTC with milliseconds; unchanged when it cannot be read. */
export function toIso(time: string): string {
  const ms = toMillis(time);
  return Number.isNaN(ms) ? time : new Date(ms).toISOString();
}
