/*
 * Checks validatePicked at the last value it accepts and the first it refuses.
 */
import { expect, test } from 'vitest';
import { type PickedStoryMedia, validatePicked } from './storyMedia';

const video: PickedStoryMedia = { uri: 'file:///a', kind: 'video', mimeType: 'video/mp4', size: 0 };

test('a video may have up to 30.5 seconds and 49 MB, or an unknown length', () => {
  const check = (fields: Partial<PickedStoryMedia>) => () =>
    validatePicked({ ...video, ...fields });
  // The size is 49 * 2 ** 20 bytes, and the length is the 30,000 ms limit plus 500 ms of
  // tolerance.
  expect(check({ durationMs: 30_500, size: 51_380_224 })).not.toThrow();
  expect(check({ durationMs: Number.POSITIVE_INFINITY })).not.toThrow();
  expect(check({ durationMs: 30_501 })).toThrow('up to 30 seconds');
  expect(check({ size: 51_380_225 })).toThrow('up to 49 MB');
});
