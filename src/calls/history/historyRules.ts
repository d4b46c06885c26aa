import dayjs from 'dayjs';
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import type { Translate } from '@/i18n/translate';
import { GROUP_PREFIX } from '../rules/callRecord';

const RECENT_PEOPLE = 6;

/** Splits the calls into today, yesterday and earlier. Sections without calls are dropped. */
export function sectionsOf(entries: CallLogEntry[], now: number) {
  const dayOf = ({ createdAt }: CallLogEntry) => {
    if (dayjs(createdAt).isSame(now, 'day')) return 'today';
    return dayjs(createdAt).add(1, 'day').isSame(now, 'day') ? 'yesterday' : 'earlier';
  };
  return (['today', 'yesterday', 'earlier'] as const)
    .map((day) => ({ day, data: entries.filter((entry) => dayOf(entry) === day) }))
    .filter(({ data }) => data.length > 0);
}

/** Returns the newest call with each person or group, at most six. */
export const recentPeople = (entries: CallLogEntry[]): CallLogEntry[] =>
  entries
    .filter((entry) => entries.find(({ peerId }) => peerId === entry.peerId) === entry)
    .slice(0, RECENT_PEOPLE);

/** Returns the conversation id of a group call, and null for a call with one person. */
export const groupOf = ({ peerId }: CallLogEntry): string | null =>
  peerId.startsWith(GROUP_PREFIX) ? peerId.slice(GROUP_PREFIX.length) : null;

export const kindText = (t: Translate, { direction, callType }: CallLogEntry): string =>
  t(`calls.${direction}${callType === 'video' ? 'Video' : 'Voice'}`);

/** Returns the time of the call and how long it took. */
export function detailText(t: Translate, { createdAt, direction, duration }: CallLogEntry): string {
  const time = dayjs(createdAt).format('h:mm A');
  if (direction === 'missed') return `${time} · ${t('calls.missedShort')}`;
  if (duration >= 60)
    return `${time} · ${t('calls.minutes', { count: Math.round(duration / 60) })}`;
  return duration > 0 ? `${time} · ${t('calls.seconds', { count: duration })}` : time;
}
