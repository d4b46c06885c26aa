/** How long messages of a chat stay, as offered to the person. */
export const DISAPPEARING_OPTIONS = [
  { label: 'Off', seconds: 0 },
  { label: '5 minutes', seconds: 300 },
  { label: '1 hour', seconds: 3600 },
  { label: '24 hours', seconds: 86_400 },
  { label: '7 days', seconds: 604_800 },
  { label: '90 days', seconds: 7_776_000 },
];

/** Also for times that are no longer offered, or come from a newer version. */
export const timerLabel = (seconds: number): string =>
  DISAPPEARING_OPTIONS.find((option) => option.seconds === seconds)?.label ??
  `${Math.round(seconds / 3600)} h`;
