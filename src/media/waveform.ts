export const WAVEFORM_BARS = 64;
const WAVEFORM_MAX = 100;
/** Recorders report this value or less for silence. */
const METERING_FLOOR_DB = -60;

/** Converts decibels to a loudness from 0 to 1, in linear steps. */
export const meteringToLevel = (db = Number.NaN, floorDb = METERING_FLOOR_DB): number =>
  toLevel((db - floorDb) / -floorDb);

/** The waveform of a recording. The loudest bar is 100, unless everything was silent. */
export function downsampleWaveform(levels: number[], bars = WAVEFORM_BARS): number[] {
  const loudest = resampleForDisplay(levels.map(toLevel), bars);
  const peak = Math.max(...loudest);
  return loudest.map((level) => (peak > 0 ? Math.round((level / peak) * WAVEFORM_MAX) : 0));
}

/**
 * Converts a waveform to as many bars as there is room for. Each shows the highest value of its
 * part.
 */
export function resampleForDisplay(waveform: number[] | undefined, count: number): number[] {
  const { length } = waveform ?? [];
  return Array.from({ length: Math.max(0, count) }, (_, i) => {
    const start = Math.floor((i * length) / count);
    const end = Math.max(start + 1, Math.floor(((i + 1) * length) / count));
    return Math.max(0, ...(waveform ?? []).slice(start, end));
  });
}

/** Checks the waveform of a voice note from another device. Returns undefined if it is invalid. */
export function sanitizeWaveform(value: unknown, maxLength = 256): number[] | undefined {
  if (!Array.isArray(value) || value.length === 0 || value.length > maxLength) return undefined;
  const isBar = (bar: unknown) =>
    Number.isInteger(bar) && Number(bar) >= 0 && Number(bar) <= WAVEFORM_MAX;
  return value.every(isBar) ? [...value] : undefined;
}

const toLevel = (value: number) => (Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0);
