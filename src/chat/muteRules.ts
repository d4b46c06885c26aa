import dayjs from 'dayjs';
import type { Translate } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';
import { isMuted } from '@/messages/list/conversationRules';

export type MuteChoice = '8h' | '1w' | 'always' | 'off';

export const MUTE_OPTIONS = [
  { value: '8h', label: '8 hours' },
  { value: '1w', label: '1 week' },
  { value: 'always', label: 'Always' },
] as const;

const HOUR_MS = 3_600_000;

/** When a mute that begins now ends: a time, "infinity", or null for no mute. */
export function muteUntilFor(choice: MuteChoice, now = Date.now()): string | null {
  switch (choice) {
    case '8h':
      return new Date(now + 8 * HOUR_MS).toISOString();
    case '1w':
      return new Date(now + 7 * 24 * HOUR_MS).toISOString();
    case 'always':
      return 'infinity';
    case 'off':
      return null;
  }
}

export const isMutedUntil = (value: string | null | undefined, now = Date.now()): boolean =>
  isMuted({ mutedUntil: value }, now);

/** The end of a mute as an English text, or null while not muted. */
export function muteLabel(value: string | null | undefined, now = Date.now()): string | null {
  if (!isMutedUntil(value, now)) return null;
  const end = endOf(value, now);
  if (!end) return 'Muted';
  return `Muted until ${end.format(end.isSame(now, 'day') ? 'HH:mm' : 'ddd D MMM HH:mm')}`;
}

/** Like `muteLabel`, but in the person's language. */
export function muteText(
  t: Translate,
  value: string | null | undefined,
  now = Date.now(),
): string | null {
  if (!isMutedUntil(value, now)) return null;
  const end = endOf(value, now);
  if (!end) return t('mute.muted');
  return t('mute.until', {
    time: end.format(end.isSame(now, 'day') ? 'h:mm A' : 'ddd D MMM, h:mm A'),
  });
}

/** Null for mutes without an end, and for ends that are more than 50 years away. */
function endOf(value: string | null | undefined, now: number): dayjs.Dayjs | null {
  const end = dayjs(toMillis(value));
  return end.isValid() && end.year() - dayjs(now).year() <= 50 ? end : null;
}
