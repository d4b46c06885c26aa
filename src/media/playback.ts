/**
 * Cycles the playback speed and formats durations for display.
 */
export const PLAYBACK_RATES = [1, 1.5, 2];

/**
 * After 2 comes 1 again. An unlisted rate also gives 1, because `indexOf` returns -1.
 */
export const nextRate = (rate: number): number =>
  PLAYBACK_RATES[PLAYBACK_RATES.indexOf(rate) + 1] ?? 1;

/** Formats a duration as "1:05", or as "1:02:05" from one hour on. */
export function formatDuration(ms = 0): string {
  // Rounded before it is split, so 59,600 ms reads "1:00" and not "0:60".
  const total = Math.max(0, Math.round(ms / 1000));
  const [hours, minutes, seconds] = [total / 3600, (total / 60) % 60, total % 60].map(Math.floor);
  const parts = hours
    ? [hours, twoDigits(minutes), twoDigits(seconds)]
    : [minutes, twoDigits(seconds)];
  return parts.join(':');
}

const twoDigits = (value = 0) => String(value).padStart(2, '0');
