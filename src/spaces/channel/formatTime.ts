import dayjs from 'dayjs';
import { type Translate, useT } from '@/i18n/translate';
import { useNow } from '@/ui/useNow';
import { type SpacesPrefs, useSpacesPrefs } from '../state/spacesPrefs';

interface Clock {
  t: Translate;
  timeFormat: SpacesPrefs['timeFormat'];
  now: number;
}

/** Returns the time of day, and with `long` also the day. */
export function formatTime({ t, timeFormat, now }: Clock, iso: string, long = false): string {
  const at = dayjs(iso);
  const time = at.format(timeFormat === '24h' ? 'HH:mm' : 'h:mm A');
  if (!long) return time;
  if (at.isSame(now, 'day')) return t('spaces.msg.todayAt', { time });
  if (at.isSame(dayjs(now).subtract(1, 'day'), 'day')) return t('spaces.msg.yesterdayAt', { time });
  return `${at.format('DD/MM/YYYY')} ${time}`;
}

/** Updates when the language or the time format changes, and at midnight. */
export function useFormatTime(): (iso: string, long?: boolean) => string {
  const t = useT();
  const timeFormat = useSpacesPrefs((prefs) => prefs.timeFormat);
  const now = useNow();
  return (iso, long) => formatTime({ t, timeFormat, now }, iso, long);
}
