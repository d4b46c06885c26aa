import { cutText } from '@/core/cutText';
import type { Phrase } from '@/i18n/phrases';
import {
  type FileList,
  FilesNotReadyError,
  type FileTree,
  type FolderPart,
  MAX_NAME_LENGTH,
  type PickedFile,
} from '../../backend/fileTree';
import { hostedFileTree } from '../../backend/hosted/hostedFileTree';
import { demoFileTree } from '../../backend/local/demoFileTree';
import { SpacesError } from '../../backend/refusals';
import type { SpaceFile } from '../../model/message';
import type { Space } from '../../model/space';
import { useSpacesStore } from '../spacesStore';
import { forgetOpenedFiles } from './attachmentFiles';

/** Error codes for a missing table and a missing procedure. */
const NOT_MIGRATED = ['42P01', 'PGRST202'];

/** The folders and files that the members of a space share. */
export const spaceFiles = {
  /** The newest 1,000 entries, or a part of one folder. */
  list: (spaceId: string, part?: FolderPart): Promise<FileList> =>
    inTreeOf(spaceId, (tree, space) => tree.list(space, part)),

  createFolder: (spaceId: string, parentId: string | null, name: string): Promise<SpaceFile> =>
    inTreeOf(spaceId, (tree, space) =>
      tree.createFolder(space, parentId, checkedName(name, 'Give the folder a name.')),
    ),

  /** `onStep` gets texts to show during the upload. */
  upload: (
    spaceId: string,
    parentId: string | null,
    file: PickedFile,
    onStep: (text: string) => void = () => {},
  ): Promise<SpaceFile> =>
    inTreeOf(spaceId, (tree, space) => tree.upload(space, parentId, file, onStep)),

  rename: (entry: SpaceFile, name: string): Promise<void> =>
    inTreeOf(entry.spaceId, (tree, space) => {
      // Renaming encrypts the entry again, without the file's key, which this device could not
      // read. Members who can still read the key would lose it.
      if (entry.locked) throw new SpacesError('This file could not be decrypted.');
      return tree.rename(space, entry, checkedName(name, 'Name can’t be empty.'));
    }),

  move: (entry: SpaceFile, parentId: string | null): Promise<void> =>
    inTreeOf(entry.spaceId, (tree) => tree.move(entry, parentId)),

  async remove(entry: SpaceFile): Promise<void> {
    await inTreeOf(entry.spaceId, (tree) => tree.remove(entry));
    // A file that was sent with a message is still shown there.
    if (!entry.messageId) forgetOpenedFiles((url) => url === entry.url);
  },
};

async function inTreeOf<Result>(
  spaceId: string,
  work: (tree: FileTree, space: Space) => Promise<Result>,
): Promise<Result> {
  const { backend, spaces } = useSpacesStore.getState();
  const space = spaces[spaceId];
  if (!space) throw new SpacesError('Space not found');
  try {
    return await work(backend?.kind === 'local' ? demoFileTree : hostedFileTree, space);
  } catch (error) {
    throw NOT_MIGRATED.includes(Object(error).code) ? new FilesNotReadyError() : error;
  }
}

function checkedName(typed: string, refusal: Phrase): string {
  const name = cutText(typed.trim(), MAX_NAME_LENGTH);
  if (!name) throw new SpacesError(refusal);
  return name;
}
