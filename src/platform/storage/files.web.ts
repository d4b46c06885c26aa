import { loadOnce } from '@/platform/loadOnce';
import { browserTables } from './browserTables';
import { checkedName } from './fileName';
import type { Folder, LocalFile, ReadableFile } from './files';

interface Stored {
  path: string;
  content: Blob;
  modifiedAt: number;
}

/** Each read takes a millisecond, even for a few bytes. So read more in advance. */
const READ_AHEAD_BYTES = 2 ** 20;

/** Files in this folder are never written to disk. */
const FLEETING = 'fleeting';

const { read, change } = browserTables('halu-files', ['files']);

/**
 * All files by path. The browser keeps their contents on disk, and each `Blob` only refers to them,
 * so large files don't fill the memory. With this map, `exists`, `size` and `list` need no waiting.
 */
const files = new Map<string, Stored>();
/**
 * Object URLs by path. They are created when a file is first shown, and are valid until its content
 * changes.
 */
const addresses = new Map<string, string>();

export const prepareFiles = loadOnce(async () => {
  const stored: Stored[] = await read('files', (table) => table.getAll());
  for (const file of stored) files.set(file.path, file);
});

export const cacheFolder = folderOf('cache');
export const fleetingFolder = folderOf(FLEETING);
export const documentFolder = folderOf('documents');

export function fileAt(uri: string): ReadableFile {
  for (const [path, address] of addresses) if (address === uri) return localFile(path);
  return {
    ...readable(() => contentAt(uri)),
    uri,
    exists: false,
    size: 0,
    delete: async () => URL.revokeObjectURL(uri),
  };
}

function localFile(path: string): LocalFile {
  const name = path.slice(path.lastIndexOf('/') + 1);

  async function write(content: BlobPart) {
    // Without a type, the browser would guess one, and might run somebody's file as one of our
    // pages.
    const bytes = new Blob([content], { type: 'application/octet-stream' });
    const file: Stored = { path, content: bytes, modifiedAt: Date.now() };
    const stored = path.startsWith(`${FLEETING}/`) ? file : await putOnDisk(file);
    forget(path);
    if (stored) files.set(path, stored);
  }

  return {
    ...readable(async () => {
      const file = files.get(path);
      if (!file) throw new Error(`There is no file ${name}`);
      return file.content;
    }),
    name,
    get uri() {
      const file = files.get(path);
      if (file && !addresses.has(path)) addresses.set(path, URL.createObjectURL(file.content));
      return addresses.get(path) ?? '';
    },
    get exists() {
      return files.has(path);
    },
    get size() {
      return files.get(path)?.content.size ?? 0;
    },
    get modifiedAt() {
      return files.get(path)?.modifiedAt ?? 0;
    },
    write: (content) => write(content as BlobPart),
    async openWriter() {
      let content = new Blob();
      return {
        async write(bytes) {
          content = new Blob([content, bytes as BlobPart]);
        },
        close: () => write(content),
      };
    },
    copyFrom: async (uri) => write(await contentAt(uri)),
    async moveFrom(uri) {
      await write(await contentAt(uri));
      await fileAt(uri).delete();
    },
    async delete() {
      forget(path);
      await change('files', (table) => table.delete(path));
    },
  };
}

async function putOnDisk(file: Stored): Promise<Stored | undefined> {
  await change('files', (table) => table.put(file, file.path));
  // Read the file again, because the stored `Blob` refers to the disk, and the given one is in
  // memory.
  return read('files', (table) => table.get(file.path));
}

function folderOf(path: string): Folder {
  const inside = (name: string) => `${path}/${checkedName(name)}`;
  const paths = () => [...files.keys()].filter((file) => file.startsWith(`${path}/`));
  return {
    name: path.slice(path.lastIndexOf('/') + 1),
    file: (name) => localFile(inside(name)),
    folder: (name) => folderOf(inside(name)),
    list() {
      const names = paths().map((file) => file.slice(path.length + 1));
      const folders = names.filter((name) => name.includes('/')).map((name) => name.split('/')[0]);
      return {
        files: names.filter((name) => !name.includes('/')).map((name) => localFile(inside(name))),
        folders: [...new Set(folders)].map((name = '') => folderOf(inside(name))),
      };
    },
    async delete() {
      for (const file of paths()) forget(file);
      // "0" is the character after "/", so this range has all paths in the folder.
      await change('files', (table) => table.delete(IDBKeyRange.bound(`${path}/`, `${path}0`)));
    },
  };
}

const readable = (content: () => Promise<Blob>): Pick<ReadableFile, 'read' | 'openReader'> => ({
  read: async () => new Uint8Array(await (await content()).arrayBuffer()),
  async openReader() {
    const blob = await content();
    let ahead = new Uint8Array();
    let offset = 0;
    return {
      size: blob.size,
      async read(length) {
        if (ahead.length < length) {
          const end = offset + Math.max(length, READ_AHEAD_BYTES);
          ahead = new Uint8Array(await blob.slice(offset, end).arrayBuffer());
        }
        const piece = ahead.subarray(0, length);
        ahead = ahead.subarray(length);
        offset += piece.length;
        return piece;
      },
      close: async () => {},
    };
  },
});

const contentAt = async (uri: string) => (await fetch(uri)).blob();

function forget(path: string) {
  URL.revokeObjectURL(addresses.get(path) ?? '');
  addresses.delete(path);
  files.delete(path);
}
