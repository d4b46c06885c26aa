/*
 * Checks the file rules against one small tree: two images, a PDF and three folders, one of them
 * nested. Each case changes a few fields of a default choice and compares the resulting names,
 * joined with spaces, so order is tested too.
 */
import { expect, test } from 'vitest';
import type { SpaceFile } from '../model/message';
import { type FileChoice, fmtBytes, moveTargets, pathTo, visibleEntries } from './fileRules';

/** Creates a folder if there is no type. Larger files are older. */
const entry = (
  name: string,
  parentId: string | null,
  mime = '',
  size = 0,
  channelId?: string,
): SpaceFile => ({
  id: name,
  name,
  parentId,
  mime,
  size,
  channelId,
  isFolder: !mime,
  spaceId: 's',
  uploaderId: 'u',
  createdAt: new Date(1e12 - size).toISOString(),
});
const trips = entry('trips', null);
/**
 * Sizes 1, 2 and 3 also set the age, so newest first is zebra, album, Lake. Folders all have size
 * 0 and tie, which leaves them in the order given here.
 */
const entries = [
  entry('zebra.pdf', null, 'application/pdf', 1),
  entry('Lake.png', 'trips', 'image/png', 3),
  entry('album.png', null, 'image/png', 2, 'general'),
  entry('lakes', 'trips'),
  entry('other', null),
  trips,
];
const names = (list: SpaceFile[]) => list.map(({ name }) => name).join(' ');

// The search from inside `other` finds entries in `trips`, and the `shared` filter ignores the
// open folder as well.
test.each<[Partial<FileChoice>, string]>([
  [{}, 'other trips zebra.pdf album.png'],
  [{ sort: 'name' }, 'other trips album.png zebra.pdf'],
  [{ folderId: 'trips' }, 'lakes Lake.png'],
  [{ folderId: 'other', search: ' LAKE ' }, 'lakes Lake.png'],
  [{ filter: 'images', sort: 'size' }, 'Lake.png album.png'],
  [{ filter: 'docs' }, 'zebra.pdf'],
  [{ filter: 'shared', folderId: 'trips' }, 'album.png'],
])('%o shows %s', (choice, shown) => {
  const atFirst: FileChoice = { folderId: null, filter: 'all', search: '', sort: 'new' };
  expect(names(visibleEntries(entries, { ...atFirst, ...choice }))).toBe(shown);
});

// `lakes` is refused because its path runs through `trips`.
test("a folder can't be moved into itself or its subfolders, and a path ends where folders contain each other", () => {
  expect(names(moveTargets(entries, trips))).toBe('other');
  expect(names(pathTo(entries, 'lakes'))).toBe('trips lakes');
  expect(names(pathTo([entry('a', 'b'), entry('b', 'a')], 'a'))).toBe('b a');
});

// 1536 bytes are 1.5 KB, shown as 2 KB.
test('sizes switch to the next unit at 1024', () => {
  const sizes = [undefined, 1023, 1536, 2 ** 20 - 1, 2 ** 20, 2 ** 30];
  expect(sizes.map((size) => fmtBytes(size)).join()).toBe('0 B,1023 B,2 KB,1024 KB,1.0 MB,1.00 GB');
});
