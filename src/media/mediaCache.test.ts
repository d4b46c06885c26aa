/*
 * Checks the cache's names, lookups and deletions on files that are written through the platform's
 * file layer. Tests that write under an account use an id of their own, so that files left by one
 * don't change the counts of another.
 */
import { expect, test } from 'vitest';
import { cacheFolder } from '@/platform/storage/files';
import { extensionFor, mediaCache } from './mediaCache';

const photo = { mediaId: 'photo', mimeType: 'image/jpeg' };

// "constructor" would be found in a plain object, but not in the Map. The last name ends in a dot,
// so nothing follows it and "bin" is used.
test.each([
  ['IMAGE/JPEG', undefined, 'jpg'],
  ['application/zip', 'Report.Final.ZIP', 'zip'],
  ['application/zip', 'notes', 'bin'],
  ['constructor', 'a.b c/d..', 'bin'],
])('a file of type %s with the name %s gets the extension %s', (mimeType, fileName, extension) => {
  expect(extensionFor({ mediaId: 'a', mimeType, fileName })).toBe(extension);
});

test('an id with "../" stays inside the folder of its account', () => {
  // The account id loses all its characters and becomes "x".
  const { uri } = mediaCache.fileFor('../', { ...photo, mediaId: 'ab/../cd' });
  expect(uri).toMatch(/halu-media\/x\/abcd\.jpg$/);
});

test('an empty file counts as missing', async () => {
  await mediaCache.fileFor('asha', photo).write('');
  expect(mediaCache.find('asha', photo)).toBeNull();
});

test('a sweep deletes files without a message, but not new files', async () => {
  const [live, gone, temporary] = [
    mediaCache.fileFor('bela', { ...photo, mediaId: 'live' }),
    mediaCache.fileFor('bela', { ...photo, mediaId: 'gone' }),
    mediaCache.tempFile('bela'),
  ];
  for (const file of [live, gone, temporary]) await file.write('a');
  // The clock is passed in, counted from the younger of the two files. The extra 10 ms matter
  // because temporary files must be older than 600,000 ms, not just as old.
  const sweep = (age: number) =>
    mediaCache.sweep(
      'bela',
      new Set(['live']),
      Math.max(gone.modifiedAt, temporary.modifiedAt) + age,
    );
  expect(await sweep(500_000)).toBe(0);
  expect(await sweep(600_010)).toBe(2);
  expect([live, gone, temporary].map((file) => file.exists)).toEqual([true, false, false]);
});

test('clearing the cache keeps files that are being sent', async () => {
  const [cached, loose, sending] = [
    mediaCache.fileFor('chitra', photo),
    cacheFolder.folder('halu-media').file('some.gif'),
    mediaCache.tempFile('chitra'),
  ];
  for (const file of [cached, loose, sending]) await file.write('a');
  // Without an account, only files directly in the root folder are deleted.
  await mediaCache.clearAccount();
  expect([cached.exists, loose.exists]).toEqual([true, false]);
  await mediaCache.clearAccount('chitra');
  expect([cached.exists, sending.exists]).toEqual([false, true]);
});
