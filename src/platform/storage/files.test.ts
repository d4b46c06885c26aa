/*
 * Checks the file interface through `cacheFolder`: reading and writing in pieces, then replacing,
 * copying, moving and deleting, and last the refusal of names. The second test is one sequence, in
 * which later steps rely on files that earlier ones left.
 */
import { expect, test } from 'vitest';
import { cacheFolder, fileAt, type LocalFile } from './files';

const text = async (file: LocalFile) => new TextDecoder().decode(await file.read());

test('a file is written and read in pieces of any length', async () => {
  const file = cacheFolder.folder('pieces').file('a.bin');
  const writer = await file.openWriter();
  for (const piece of ['one ', 'two ', 'three'])
    await writer.write(new TextEncoder().encode(piece));
  await writer.close();

  const reader = await file.openReader();
  const pieces = [];
  // An empty piece marks the end of the file and stops the loop. The 13 bytes are written as 4, 4
  // and 5 but come back as 5, 5 and 3.
  for (let piece = await reader.read(5); piece.length > 0; piece = await reader.read(5))
    pieces.push(new TextDecoder().decode(piece));
  expect([reader.size, ...pieces]).toEqual([13, 'one t', 'wo th', 'ree']);
});

test('files are replaced, copied, moved and deleted', async () => {
  const folder = cacheFolder.folder('desk');
  const note = folder.file('note #1 [50%] 👋.txt');
  expect([note.exists, note.size]).toEqual([false, 0]);
  await note.write('a long first version');
  // The second text is shorter, so a size of 5 shows that nothing of the first is left behind it.
  await note.write('short');
  expect([note.exists, note.size, fileAt(note.uri).exists]).toEqual([true, 5, true]);

  const copy = folder.folder('copies').file('copy.txt');
  await copy.copyFrom(note.uri);
  const moved = folder.file('moved.txt');
  await moved.write('to be replaced');
  await moved.moveFrom(note.uri);
  expect([await text(copy), await text(moved), note.exists]).toEqual(['short', 'short', false]);

  const { files, folders } = folder.list();
  expect([files, folders].map((list) => list.map(({ name }) => name))).toEqual([
    ['moved.txt'],
    ['copies'],
  ]);
  await folder.delete();
  // Deleting a folder that is already gone must not throw.
  await folder.delete();
  expect([copy.exists, folder.list()]).toEqual([false, { files: [], folders: [] }]);
});

test.each(['', '.', '..', '@/secrets', 'a/b', 'a\\b'])('"%s" is refused as a file name', (name) => {
  // The name is checked as soon as the object is made, before anything is read or written.
  expect(() => cacheFolder.file(name)).toThrow('Not a name for a file');
  expect(() => cacheFolder.folder(name)).toThrow('Not a name for a file');
});
