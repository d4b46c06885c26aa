/*
 * Keeps the app's files in ordinary folders on disk, below the folder of `thisDevice`. `folderOf`
 * and `localFile` build objects that hold just a path, so they can describe something that doesn't
 * exist yet. Reading, writing and deleting go through `thisDevice.step`, while properties and
 * listings ask the disk directly at each use.
 */
import fs from 'node:fs';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { checkedName } from './fileName';
import type { Folder, LocalFile, ReadableFile } from './files';

export const prepareFiles = async () => {};

/**
 * The paths are fixed when this module loads, so `thisDevice` must have its folder by then.
 */
export const cacheFolder = folderOf(path.join(thisDevice.folder, 'cache'));
export const fleetingFolder = cacheFolder;
export const documentFolder = folderOf(path.join(thisDevice.folder, 'documents'));

export const fileAt = (uri: string): ReadableFile => localFile(fileURLToPath(uri));

function localFile(file: string): LocalFile {
  // Gives undefined for a missing file, from which the getters make false or 0.
  const stats = () => fs.statSync(file, { throwIfNoEntry: false });
  // Creates missing parent folders first, so callers can write into a folder that was never
  // created.
  const store = (work: () => void) =>
    thisDevice.step(() => {
      fs.mkdirSync(path.dirname(file), { recursive: true });
      work();
    });
  return {
    uri: pathToFileURL(file).href,
    name: path.basename(file),
    // False for a folder of this name too.
    get exists() {
      return stats()?.isFile() ?? false;
    },
    get size() {
      return stats()?.size ?? 0;
    },
    get modifiedAt() {
      return stats()?.mtimeMs ?? 0;
    },
    read: () => thisDevice.step(() => new Uint8Array(fs.readFileSync(file))),
    async openReader() {
      let offset = 0;
      return {
        size: await thisDevice.step(() => fs.statSync(file).size),
        async read(length) {
          // The offset grows by what was really read. With pieces of 4, a file of 10 bytes gives
          // 4, 4 and 2 bytes, then empty pieces.
          const piece = await thisDevice.step(() => readPiece(file, offset, length));
          offset += piece.length;
          return piece;
        },
        close: async () => {},
      };
    },
    write: (content) => store(() => fs.writeFileSync(file, content)),
    async openWriter() {
      // Empties or creates the file at once, since the later writes only append.
      await store(() => fs.writeFileSync(file, ''));
      return {
        write: (bytes) => thisDevice.step(() => fs.appendFileSync(file, bytes)),
        close: async () => {},
      };
    },
    copyFrom: (source) => store(() => fs.copyFileSync(fileURLToPath(source), file)),
    // Replaces an existing file. A rename can't cross file systems, so the source has to be on the
    // same one.
    moveFrom: (source) => store(() => fs.renameSync(fileURLToPath(source), file)),
    delete: () => thisDevice.step(() => fs.rmSync(file, { force: true })),
  };
}

function folderOf(directory: string): Folder {
  // Names are checked at every level, so a path can't climb out of its folder.
  const inside = (name: string) => path.join(directory, checkedName(name));
  return {
    name: path.basename(directory),
    file: (name) => localFile(inside(name)),
    folder: (name) => folderOf(inside(name)),
    // A folder that doesn't exist counts as empty. Entries that are neither file nor folder, such
    // as symbolic links, are left out.
    list() {
      const entries = fs.existsSync(directory)
        ? fs.readdirSync(directory, { withFileTypes: true })
        : [];
      return {
        files: entries.filter((entry) => entry.isFile()).map(({ name }) => localFile(inside(name))),
        folders: entries
          .filter((entry) => entry.isDirectory())
          .map(({ name }) => folderOf(inside(name))),
      };
    },
    delete: () => thisDevice.step(() => fs.rmSync(directory, { recursive: true, force: true })),
  };
}

/** Opens the file for each piece, so that no file stays open when a test kills the app. */
function readPiece(file: string, offset: number, length: number) {
  const descriptor = fs.openSync(file, 'r');
  try {
    const piece = new Uint8Array(length);
    // Cuts off the unused end of the buffer, which would otherwise pass as zeros from the file.
    return piece.subarray(0, fs.readSync(descriptor, piece, 0, length, offset));
  } finally {
    fs.closeSync(descriptor);
  }
}
