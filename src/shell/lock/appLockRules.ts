/** How long the app may be in the background before it locks. */
export const APP_LOCK_TIMEOUTS = [
  { seconds: 0, label: 'Immediately' },
  { seconds: 60, label: 'After 1 minute' },
  { seconds: 300, label: 'After 5 minutes' },
  { seconds: 1800, label: 'After 30 minutes' },
] as const;

interface Absence {
  enabled: boolean;
  /** Null if the app has not been in the background. */
  backgroundedAt: number | null;
  now: number;
  timeoutSeconds: number;
}

/** Whether the app has to lock when it returns to the foreground. */
export function shouldLock({ enabled, backgroundedAt, now, timeoutSeconds }: Absence): boolean {
  if (!enabled || backgroundedAt === null) return false;
  return now - backgroundedAt >= Math.max(0, timeoutSeconds) * 1000;
}
