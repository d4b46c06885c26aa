import { Directory, File, FileMode, Paths } from 'expo-file-system';
import { checkedName } from './fileName';

/** A file of ours, or what a picker or a recorder has handed out. */
export interface ReadableFile {
  /**
   * What image, video and sound views take. Store the name, never the address: in the browser it
   * ends with the page, and is empty as long as there is no such file.
   */
  readonly uri: string;
  /** In the browser this and the size are known of our own files only. */
  readonly exists: boolean;
  /** 0 where there is no such file. */
  readonly size: number;
  read(): Promise<Uint8Array>;
  /** For large files, which never lie in memory as a whole. */
  openReader(): Promise<PieceReader>;
  /** Does nothing where there is no such file. */
  delete(): Promise<void>;
}

/** A file under a name that we give. Everything that writes it makes the folders it needs. */
export interface LocalFile extends ReadableFile {
  readonly name: string;
  /** In milliseconds; 0 where there is no such file. */
  readonly modifiedAt: number;
  /** Replaces the content. */
  write(content: Uint8Array | string): Promise<void>;
  /** Replaces the content piece by piece; it is complete once the writer is closed. */
  openWriter(): Promise<PieceWriter>;
  copyFrom(uri: string): Promise<void>;
  moveFrom(uri: string): Promise<void>;
}

export interface PieceReader {
  readonly size: number;
  /** The next bytes; fewer than asked for only at the end. */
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
  /** Empty where there is no such folder. */
  list(): { files: LocalFile[]; folders: Folder[] };
  /** With everything in it; does nothing where there is no such folder. */
  delete(): Promise<void>;
}

/** To be awaited once at start: only then does the browser know which files there are. */
export const prepareFiles = async (): Promise<void> => {};

/** The system may empty it when space runs low. */
export const cacheFolder = folderOf(Paths.cache);
/** For what is soon over: a browser keeps it in memory only, a phone among its cache. */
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
  // Encoded here: the package leaves some characters, such as brackets, that Android refuses.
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
