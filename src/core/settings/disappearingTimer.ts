import type { TextKey, Translate } from '@/i18n/translate';

/** The choices for how long messages of a chat are kept. */
export const DISAPPEARING_OPTIONS: { seconds: number; text: TextKey }[] = [
  { seconds: 0, text: 'timer.off' },
  { seconds: 300, text: 'timer.5m' },
  { seconds: 3600, text: 'timer.1h' },
  { seconds: 86_400, text: 'timer.24h' },
  { seconds: 604_800, text: 'timer.7d' },
  { seconds: 7_776_000, text: 'timer.90d' },
];

/** Also works for times that are no longer offered, or that come from a newer version. */
export function timerLabel(t: Translate, seconds: number): string {
  const option = DISAPPEARING_OPTIONS.find((offered) => offered.seconds === seconds);
  return option ? t(option.text) : t('timer.hours', { count: Math.round(seconds / 3600) });
}
