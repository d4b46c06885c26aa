import { alphabet } from '@/contacts/people';
import { textMatcher } from '@/core/foldText';
import { formatBytes } from '@/media/uploadLimit';
import type { SpaceFile } from '../model/message';

export type FileKind = 'images' | 'video' | 'audio' | 'docs';
export type FileFilter = FileKind | 'all' | 'shared';
export type FileSort = 'new' | 'name' | 'size';

/** The folder, filter, search text and order that the person has chosen. */
export interface FileChoice {
  folderId: string | null;
  filter: FileFilter;
  search: string;
  sort: FileSort;
}

export const NEXT_SORT: Record<FileSort, FileSort> = { new: 'name', name: 'size', size: 'new' };

export function kindOf({ isFolder, mime }: SpaceFile): FileKind | null {
  if (isFolder) return null;
  if (mime.startsWith('image/')) return 'images';
  if (mime.startsWith('video/')) return 'video';
  return mime.startsWith('audio/') ? 'audio' : 'docs';
}

const ORDERS: Record<FileSort, (a: SpaceFile, b: SpaceFile) => number> = {
  new: (a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt),
  name: (a, b) => alphabet.compare(a.name, b.name),
  size: (a, b) => b.size - a.size,
};

/**
 * Returns the entries to show. A search or filter includes all folders. Files that were shared in
 * channels are in the top folder.
 */
export function visibleEntries(entries: SpaceFile[], choice: FileChoice): SpaceFile[] {
  const { folderId, filter, sort } = choice;
  const isSearch = choice.search.trim() !== '';
  const isWanted = textMatcher(choice.search);
  function isShown(entry: SpaceFile): boolean {
    if (!isWanted(entry.name)) return false;
    if (filter === 'shared') return Boolean(entry.channelId);
    if (filter !== 'all') return kindOf(entry) === filter;
    return isSearch || ((!entry.channelId && entry.parentId) || null) === folderId;
  }
  return entries
    .filter(isShown)
    .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || ORDERS[sort](a, b));
}

/** Returns the folders from the top one down to this one. Stops if folders contain each other. */
export function pathTo(entries: SpaceFile[], folderId: string | null | undefined): SpaceFile[] {
  const path: SpaceFile[] = [];
  const find = (wanted?: string | null) => entries.find(({ id }) => id === wanted);
  for (
    let folder = find(folderId);
    folder && !path.includes(folder);
    folder = find(folder.parentId)
  )
    path.unshift(folder);
  return path;
}

/** Returns the folders that an entry can be moved to: all except itself and its subfolders. */
export function moveTargets(entries: SpaceFile[], moved: SpaceFile): SpaceFile[] {
  const folders = entries.filter(({ isFolder }) => isFolder);
  return folders.filter((folder) => !pathTo(folders, folder.id).some(({ id }) => id === moved.id));
}

const GB = 1024 ** 3;

export const fmtBytes = (bytes = 0): string =>
  bytes < GB ? formatBytes(bytes) : `${(bytes / GB).toFixed(2)} GB`;
