import type { SpaceFile } from '../model/message';
import type { Space } from '../model/space';
import { SpacesError } from './refusals';

export const MAX_FILE_BYTES = 52_428_800;
export const MAX_NAME_LENGTH = 200;

export interface PickedFile {
  /** The address of the file on this device. */
  uri: string;
  name: string;
  mime: string;
  size?: number;
}

/** The entries of one folder, or of the top level, up to a time. */
export interface FolderPart {
  folderId: string | null;
  until: string;
}

export interface FileList {
  entries: SpaceFile[];
  /** Null if nothing is missing. Otherwise `until` for the next part of a folder. */
  rest: string | null;
}

/** Stores the files of spaces. Callers check the names first. */
export interface FileTree {
  /**
   * The newest entries of all folders, or a part of one folder together with the folders around it.
   */
  list(space: Space, part?: FolderPart): Promise<FileList>;
  createFolder(space: Space, parentId: string | null, name: string): Promise<SpaceFile>;
  upload(
    space: Space,
    parentId: string | null,
    file: PickedFile,
    onStep: (text: string) => void,
  ): Promise<SpaceFile>;
  rename(space: Space, entry: SpaceFile, name: string): Promise<void>;
  move(entry: SpaceFile, parentId: string | null): Promise<void>;
  /** Removes a folder with everything inside. */
  remove(entry: SpaceFile): Promise<void>;
}

/** The server lacks the migration for files. */
export class FilesNotReadyError extends SpacesError {
  override name = 'FilesNotReadyError';

  constructor() {
    super('Files is being set up for this server. Try again soon.');
  }
}
