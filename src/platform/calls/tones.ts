/** Frequencies in hertz, and the parts of each round in which they sound, in seconds. */
export interface Tone {
  pitches: number[];
  beats: [from: number, to: number][];
}

export const ROUND_SECONDS = 3;
export const RINGTONE: Tone = {
  pitches: [660, 880],
  beats: [
    [0, 0.35],
    [0.5, 0.85],
    [1, 1.35],
  ],
};
export const RINGBACK: Tone = {
  pitches: [400, 425],
  beats: [
    [0, 0.4],
    [0.6, 1],
  ],
};

/**
 * The phone plays this pattern once, and a phone that only vibrates stops ringing when it ends. So
 * the pattern is longer than any call rings.
 */
export const RINGING_VIBRATION_MS = [0, ...Array<number[]>(20).fill([800, 400, 800, 1000]).flat()];

/** Returns the samples of one round. */
export function roundOf({ pitches, beats }: Tone, sampleRate: number, loudness: number) {
  const samples = new Float32Array(ROUND_SECONDS * sampleRate);
  for (const [from, to] of beats)
    for (let at = Math.round(from * sampleRate); at < to * sampleRate; at++) {
      const time = at / sampleRate;
      // Fades in and out, because abrupt starts and ends are heard as clicks.
      const slope = Math.min(1, (time - from) * 50, (to - time) * 50);
      const wave = pitches.reduce((sum, pitch) => sum + Math.sin(2 * Math.PI * pitch * time), 0);
      samples[at] = wave * slope * loudness;
    }
  return samples;
}
