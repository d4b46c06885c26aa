import { Directory, File, FileMode, Paths } from 'expo-file-system';
import { checkedName } from './fileName';

/** One of Halu's own files, or a file from a picker or recorder. */
export interface ReadableFile {
  /**
   * A URL for image, video and sound views. Store the file's name instead, because in browsers this
   * URL is only valid until the page is closed. There, it is empty if the file doesn't exist.
   */
  readonly uri: string;
  /** In browsers, `exists` and `size` are only known for Halu's own files. */
  readonly exists: boolean;
  /** 0 if the file doesn't exist. */
  readonly size: number;
  read(): Promise<Uint8Array>;
  /** For large files, which should never be in memory as a whole. */
  openReader(): Promise<PieceReader>;
  /** Does nothing if the file doesn't exist. */
  delete(): Promise<void>;
}

/** A file whose name Halu chooses. All methods that write it create missing folders. */
export interface LocalFile extends ReadableFile {
  readonly name: string;
  /** Milliseconds since 1970, or 0 if the file doesn't exist. */
  readonly modifiedAt: number;
  /** Replaces the content. */
  write(content: Uint8Array | string): Promise<void>;
  /** Replaces the content piece by piece. The file is complete when the writer is closed. */
  openWriter(): Promise<PieceWriter>;
  copyFrom(uri: string): Promise<void>;
  moveFrom(uri: string): Promise<void>;
}

export interface PieceReader {
  readonly size: number;
  /** Returns the next bytes. There are fewer than requested only at the end of the file. */
  read(length: number): Promise<Uint8Array>;
  close(): Promise<void>;
}

export interface PieceWriter {
  write(bytes: Uint8Array): Promise<void>;
  close(): Promise<void>;
}

export interface Folder {
  readonly name: string;
  file(name: string): LocalFile;
  folder(name: string): Folder;
  /** Returns empty lists if the folder doesn't exist. */
  list(): { files: LocalFile[]; folders: Folder[] };
  /** Deletes the folder and its contents. Does nothing if it doesn't exist. */
  delete(): Promise<void>;
}

/** Must be awaited once at start, because a browser only then knows which files exist. */
export const prepareFiles = async (): Promise<void> => {};

/** The system may delete these files when space runs low. */
export const cacheFolder = folderOf(Paths.cache);
/**
 * For files that are needed only briefly. Browsers keep them in memory, and phones in the cache
 * folder.
 */
export const fleetingFolder = cacheFolder;
export const documentFolder = folderOf(Paths.document);

export const fileAt = (uri: string): ReadableFile => localFile(uri);

function localFile(uri: string): LocalFile {
  const file = new File(uri);
  const makeFolder = () => file.parentDirectory.create({ intermediates: true, idempotent: true });
  return {
    uri,
    name: file.name,
    get exists() {
      return file.exists;
    },
    get size() {
      return file.size ?? 0;
    },
    get modifiedAt() {
      return file.modificationTime ?? 0;
    },
    read: () => file.bytes(),
    async openReader() {
      const handle = file.open(FileMode.ReadOnly);
      return {
        size: handle.size ?? 0,
        read: (length) => handle.readBytes(length),
        close: async () => handle.close(),
      };
    },
    async write(content) {
      makeFolder();
      await file.write(content);
    },
    async openWriter() {
      makeFolder();
      const handle = file.open(FileMode.Truncate);
      return {
        write: (bytes) => handle.writeBytes(bytes),
        close: async () => handle.close(),
      };
    },
    async copyFrom(source) {
      makeFolder();
      await new File(source).copy(file, { overwrite: true });
    },
    async moveFrom(source) {
      makeFolder();
      await new File(source).move(file, { overwrite: true });
    },
    async delete() {
      if (file.exists) file.delete();
    },
  };
}

function folderOf(directory: Directory): Folder {
  // Encode names here, because the package doesn't encode some characters that Android refuses,
  // such as brackets.
  const inside = (name: string) =>
    `${directory.uri.replace(/\/$/, '')}/${encodeURIComponent(checkedName(name))}`;
  return {
    name: directory.name,
    file: (name) => localFile(inside(name)),
    folder: (name) => folderOf(new Directory(inside(name))),
    list() {
      const entries = directory.exists ? directory.list() : [];
      return {
        files: entries.flatMap((entry) => (entry instanceof File ? localFile(entry.uri) : [])),
        folders: entries.flatMap((entry) => (entry instanceof Directory ? folderOf(entry) : [])),
      };
    },
    async delete() {
      if (directory.exists) directory.delete();
    },
  };
}
