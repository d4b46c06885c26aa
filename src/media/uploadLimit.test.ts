/*
 * Checks the upload limit and the size texts at their edges.
 */
import { expect, test } from 'vitest';
import { exceedsUploadLimit, formatBytes } from './uploadLimit';

test('the upload limit applies to the size of the encrypted file', () => {
  expect([52_415_200, 52_415_201].map(exceedsUploadLimit)).toEqual([false, true]);
});

// One byte below 1 MB reads "1024 KB", because the unit is chosen before rounding.
test.each([
  [-1, ''],
  [Number.NaN, ''],
  [1023, '1023 B'],
  [1536, '2 KB'],
  [1_048_575, '1024 KB'],
  [1_048_576, '1.0 MB'],
])('a size of %d bytes reads "%s"', (bytes, text) => expect(formatBytes(bytes)).toBe(text));
