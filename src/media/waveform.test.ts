/*
 * Checks how decibels become waveform bars and how durations and playback speeds are presented,
 * using small inputs whose results can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { formatDuration, nextRate } from './playback';
import { downsampleWaveform, meteringToLevel, resampleForDisplay } from './waveform';

test('decibels are converted to levels from 0 to 1', () => {
  // With a floor of -60, -45 gives (-45 + 60) / 60 = 0.25, and 3 gives 1.05, which is capped at 1.
  const levels = [-160, -60, -45, 0, 3, Number.NEGATIVE_INFINITY, undefined];
  expect(levels.map((db) => meteringToLevel(db))).toEqual([0, 0, 0.25, 1, 1, 0, 0]);
});

test('a recording of any length has a waveform of 64 bars', () => {
  const alternating = Array.from({ length: 128 }, (_, i) => (i % 2 ? 0.4 : 0.2));
  expect(downsampleWaveform(alternating)).toEqual(Array(64).fill(100));
  expect(downsampleWaveform([])).toEqual(Array(64).fill(0));
  // Each level fills two bars. 0.1 / 0.5 gives 20, and NaN counts as silence, so it cannot spoil
  // the peak.
  expect(downsampleWaveform([0.1, Number.NaN, 0.5], 6)).toEqual([20, 20, 0, 0, 100, 100]);
  expect(downsampleWaveform([0.5], 0)).toEqual([]);
});

test('fewer bars show the highest value of each part', () => {
  // The split is at floor(5 / 2) = 2, so the parts are 1, 9 and 3, 4, 5.
  expect(resampleForDisplay([1, 9, 3, 4, 5], 2)).toEqual([9, 5]);
  expect(resampleForDisplay([1, 9], 4)).toEqual([1, 1, 9, 9]);
  expect(resampleForDisplay(undefined, 2)).toEqual([0, 0]);
});

test.each([
  [undefined, '0:00'],
  [1499, '0:01'],
  [65_000, '1:05'],
  [3_599_500, '1:00:00'],
  [3_725_000, '1:02:05'],
])('a duration of %s ms reads %s', (ms, text) => expect(formatDuration(ms)).toBe(text));

test('the playback speed returns to 1 after the highest one', () => {
  expect([1, 1.5, 2, 3].map(nextRate)).toEqual([1.5, 2, 1, 1]);
});
