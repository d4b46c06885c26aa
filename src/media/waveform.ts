const WAVEFORM_MAX = 100;

/** Loudness of a voice note from left to right, as another device sent it. */
export function sanitizeWaveform(value: unknown, maxLength = 256): number[] | undefined {
  if (!Array.isArray(value) || value.length === 0 || value.length > maxLength) return undefined;
  const isBar = (bar: unknown) =>
    Number.isInteger(bar) && Number(bar) >= 0 && Number(bar) <= WAVEFORM_MAX;
  return value.every(isBar) ? [...value] : undefined;
}
