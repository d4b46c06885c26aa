import dayjs from 'dayjs';
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import type { Translate } from '@/i18n/translate';
import { GROUP_PREFIX } from '../rules/callRecord';

const RECENT_PEOPLE = 6;

/** Those of the three that have calls. */
export function sectionsOf(entries: CallLogEntry[], now: number) {
  const dayOf = ({ createdAt }: CallLogEntry) => {
    if (dayjs(createdAt).isSame(now, 'day')) return 'today';
    return dayjs(createdAt).add(1, 'day').isSame(now, 'day') ? 'yesterday' : 'earlier';
  };
  return (['today', 'yesterday', 'earlier'] as const)
    .map((day) => ({ day, data: entries.filter((entry) => dayOf(entry) === day) }))
    .filter(({ data }) => data.length > 0);
}

/** The newest call with each. */
export const recentPeople = (entries: CallLogEntry[]): CallLogEntry[] =>
  entries
    .filter((entry) => entries.find(({ peerId }) => peerId === entry.peerId) === entry)
    .slice(0, RECENT_PEOPLE);

/** Null for a call with one person. */
export const groupOf = ({ peerId }: CallLogEntry): string | null =>
  peerId.startsWith(GROUP_PREFIX) ? peerId.slice(GROUP_PREFIX.length) : null;

export const kindText = (t: Translate, { direction, callType }: CallLogEntry): string =>
  t(`calls.${direction}${callType === 'video' ? 'Video' : 'Voice'}`);

/** When it was, and how long. */
export function detailText(t: Translate, { createdAt, direction, duration }: CallLogEntry): string {
  const time = dayjs(createdAt).format('h:mm A');
  if (direction === 'missed') return `${time} · ${t('calls.missedShort')}`;
  if (duration >= 60)
    return `${time} · ${t('calls.minutes', { count: Math.round(duration / 60) })}`;
  return duration > 0 ? `${time} · ${t('calls.seconds', { count: duration })}` : time;
}
