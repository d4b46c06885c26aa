/** How long the app may be in the background before it locks. */
export const APP_LOCK_TIMEOUTS = [
  { seconds: 0, label: 'Immediately' },
  { seconds: 60, label: 'After 1 minute' },
  { seconds: 300, label: 'After 5 minutes' },
  { seconds: 1800, label: 'After 30 minutes' },
] as const;

interface Absence {
  enabled: boolean;
  /** Null when the app has not been away. */
  backgroundedAt: number | null;
  now: number;
  timeoutSeconds: number;
}

/** Asked when the app comes back to the front. */
export function shouldLock({ enabled, backgroundedAt, now, timeoutSeconds }: Absence): boolean {
  if (!enabled || backgroundedAt === null) return false;
  return now - backgroundedAt >= Math.max(0, timeoutSeconds) * 1000;
}
