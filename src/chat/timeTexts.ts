import dayjs from 'dayjs';
import type { Translate } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';

/** Texts for times. Weekdays and months are in the language of the app. */

/** Shown between the days of a conversation. */
export function dayLabel(t: Translate, time: string, now = Date.now()): string {
  const at = dayjs(toMillis(time));
  if (at.isSame(now, 'day')) return t('time.today');
  if (isYesterday(at, now)) return t('time.yesterday');
  return at.format(isThisWeek(at, now) ? 'dddd' : 'ddd, D MMM');
}

/** Shown at the end of a row in a list. */
export function listTime(t: Translate, time: string | undefined, now = Date.now()): string {
  if (!time) return '';
  const at = dayjs(toMillis(time));
  if (at.isSame(now, 'day')) return at.format('h:mm A');
  if (isYesterday(at, now)) return t('time.yesterday');
  return at.format(isThisWeek(at, now) ? 'ddd' : 'D MMM');
}

export const clockTime = (time: string): string => dayjs(toMillis(time)).format('h:mm A');

/** For a photo in full screen, where nothing else shows the day. */
export const fullTime = (time: string): string => dayjs(toMillis(time)).format('ddd D MMM, h:mm A');

/** Null if it is not known when the person was last online. */
export function lastSeenText(
  t: Translate,
  time: string | null | undefined,
  now = Date.now(),
): string | null {
  const seen = dayjs(toMillis(time));
  if (!seen.isValid()) return null;
  const minutes = Math.trunc((now - seen.valueOf()) / 60_000);
  if (minutes < 1) return t('presence.justNow');
  if (minutes < 60) return t('presence.minutesAgo', { count: minutes });
  const clock = seen.format('h:mm A');
  if (seen.isSame(now, 'day')) return t('presence.today', { time: clock });
  if (isYesterday(seen, now)) return t('presence.yesterday', { time: clock });
  const date = seen.format(seen.isSame(now, 'year') ? 'D MMM' : 'D MMM YYYY');
  return t('presence.onDate', { date, time: clock });
}

const isYesterday = (time: dayjs.Dayjs, now: number) =>
  time.isSame(dayjs(now).subtract(1, 'day'), 'day');

const isThisWeek = (time: dayjs.Dayjs, now: number) => time.isAfter(dayjs(now).subtract(6, 'day'));
