export const WAVEFORM_BARS = 64;
const WAVEFORM_MAX = 100;
/** What a recorder reports for silence, and less. */
const METERING_FLOOR_DB = -60;

/** Loudness from 0 to 1, on a straight line over the decibels. */
export const meteringToLevel = (db = Number.NaN, floorDb = METERING_FLOOR_DB): number =>
  toLevel((db - floorDb) / -floorDb);

/** The outline of a recording: the loudest bar is 100, unless all was silent. */
export function downsampleWaveform(levels: number[], bars = WAVEFORM_BARS): number[] {
  const loudest = resampleForDisplay(levels.map(toLevel), bars);
  const peak = Math.max(...loudest);
  return loudest.map((level) => (peak > 0 ? Math.round((level / peak) * WAVEFORM_MAX) : 0));
}

/** As many bars as there is room for, each as high as the highest that it stands for. */
export function resampleForDisplay(waveform: number[] | undefined, count: number): number[] {
  const { length } = waveform ?? [];
  return Array.from({ length: Math.max(0, count) }, (_, i) => {
    const start = Math.floor((i * length) / count);
    const end = Math.max(start + 1, Math.floor(((i + 1) * length) / count));
    return Math.max(0, ...(waveform ?? []).slice(start, end));
  });
}

/** Loudness of a voice note from left to right, as another device sent it. */
export function sanitizeWaveform(value: unknown, maxLength = 256): number[] | undefined {
  if (!Array.isArray(value) || value.length === 0 || value.length > maxLength) return undefined;
  const isBar = (bar: unknown) =>
    Number.isInteger(bar) && Number(bar) >= 0 && Number(bar) <= WAVEFORM_MAX;
  return value.every(isBar) ? [...value] : undefined;
}

const toLevel = (value: number) => (Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0);
