import type { MessageMedia } from '@/core/storage/messageRecord';
import { randomUUID } from '@/platform/crypto/random';
import {
  cacheFolder,
  documentFolder,
  type Folder,
  fileAt,
  fleetingFolder,
  type LocalFile,
} from '@/platform/storage/files';

type CachedMedia = Pick<MessageMedia, 'mediaId' | 'mimeType' | 'fileName'>;

/** Younger files may belong to a message that is not stored yet. */
const FRESH_MS = 600_000;
/** Folders in which Android's pickers, image tools and recorder leave their files. */
const SCRATCH_FOLDERS = [
  'ImagePicker',
  'DocumentPicker',
  'ImageManipulator',
  'VideoThumbnails',
  'Audio',
];

const EXTENSIONS = new Map([
  ['image/jpeg', 'jpg'],
  ['image/png', 'png'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
  ['image/heic', 'heic'],
  ['image/heif', 'heif'],
  ['video/mp4', 'mp4'],
  ['video/quicktime', 'mov'],
  ['video/webm', 'webm'],
  ['audio/mp4', 'm4a'],
  ['audio/m4a', 'm4a'],
  ['audio/x-m4a', 'm4a'],
  ['audio/aac', 'aac'],
  ['audio/mpeg', 'mp3'],
  ['audio/webm', 'webm'],
  ['audio/ogg', 'ogg'],
  ['application/pdf', 'pdf'],
]);

/** Has a folder for each account, and beside them files that belong to no account. */
const root = cacheFolder.folder('halu-media');
const folderOf = (userId: string) => root.folder(plainName(userId));
/** Files that are being encrypted, sent, received or decrypted. */
const transfersOf = (userId: string) => folderOf(userId).folder('tmp');
const sharedOf = (userId: string) => folderOf(userId).folder('share');
const sharedFolder = (userId: string, mediaId: string) =>
  sharedOf(userId).folder(plainName(mediaId));
const stories = fleetingFolder.folder('halu-stories');
const spaces = fleetingFolder.folder('halu-spaces');
/** Not in the cache, because the system may empty it and recordings can't be downloaded again. */
const recordings = documentFolder.folder('halu-recordings');

/** Decrypted copies of attachments. A missing copy is downloaded again. */
export const mediaCache = {
  fileFor: (userId: string, media: CachedMedia): LocalFile =>
    folderOf(userId).file(`${plainName(media.mediaId)}.${extensionFor(media)}`),

  find(userId: string, media: CachedMedia): LocalFile | null {
    const file = mediaCache.fileFor(userId, media);
    return file.size > 0 ? file : null;
  },

  /** Decrypted photos and videos of stories. */
  storiesOf: (userId: string): Folder => stories.folder(plainName(userId)),

  /** Decrypted files of private spaces, which are kept until the app ends. */
  spacesOf: (userId: string): Folder => spaces.folder(plainName(userId)),

  /** Voice recordings of a chat that are not stored as a message yet. */
  recordingsOf: (userId: string, conversationId: string): Folder =>
    recordings.folder(plainName(userId)).folder(plainName(conversationId)),

  /** The folders with recordings, one for each chat. */
  recordingFoldersOf: (userId: string): Folder[] =>
    recordings.folder(plainName(userId)).list().folders,

  /** Photos and videos from the camera. They are deleted together with the chat's recordings. */
  cameraFilesOf: (userId: string, conversationId: string): Folder =>
    mediaCache.recordingsOf(userId, conversationId).folder('camera'),

  forgetRecordings: (userId: string, conversationId: string): Promise<void> =>
    trying('forgetRecordings', () => mediaCache.recordingsOf(userId, conversationId).delete()),

  /** Returns a new file with a unique name. The caller has to delete it. */
  tempFile: (userId: string, suffix = '.bin'): LocalFile =>
    transfersOf(userId).file(randomUUID() + suffix),

  /**
   * Copies a file for another app, under the name that the other app will show. Only the last copy
   * is kept. The copy of an attachment is deleted together with the attachment.
   */
  async shareCopy(userId: string, uri: string, name: string, mediaId?: string): Promise<LocalFile> {
    await sharedOf(userId).delete();
    const folder = mediaId ? sharedFolder(userId, mediaId) : sharedOf(userId);
    const copy = folder.file(name);
    await copy.copyFrom(uri);
    return copy;
  },

  /** Copies a local file into the cache. Returns its new address, or null if that failed. */
  async store(userId: string, uri: string, media: CachedMedia): Promise<string | null> {
    const file = mediaCache.fileFor(userId, media);
    try {
      await file.copyFrom(uri);
      return file.uri;
    } catch (error) {
      console.warn('[mediaCache] store failed:', error);
      return null;
    }
  },

  /** Whether a picker or the recorder has created this file only for the app. */
  isScratch: (uri: string): boolean =>
    SCRATCH_FOLDERS.some((name) =>
      cacheFolder
        .folder(name)
        .list()
        .files.some((file) => file.uri === uri),
    ),

  /**
   * Deletes a file of a picker or the recorder that is no longer needed. A video can have
   * gigabytes.
   */
  async dropScratch(uri: string): Promise<void> {
    if (mediaCache.isScratch(uri)) await trying('dropScratch', () => fileAt(uri).delete());
  },

  evict: (userId: string, media: CachedMedia): Promise<void> =>
    trying('evict', () =>
      deleteAll([mediaCache.fileFor(userId, media), sharedFolder(userId, media.mediaId)]),
    ),

  /** Deletes files that no longer belong to a message, and returns their number. */
  async sweep(userId: string, liveMediaIds: Set<string>, now = Date.now()): Promise<number> {
    const live = new Set([...liveMediaIds].map(plainName));
    const age = (file: LocalFile) => now - file.modifiedAt;
    const stale = [
      ...folderOf(userId)
        .list()
        .files.filter((file) => !live.has(mediaIdIn(file.name)) && age(file) >= FRESH_MS),
      ...[transfersOf(userId), sharedOf(userId), ...sharedOf(userId).list().folders]
        .flatMap((folder) => folder.list().files)
        .filter((file) => age(file) > FRESH_MS),
    ];
    await trying('sweep', () => deleteAll(stale));
    return stale.length;
  },

  /** Deletes the cached files, but not those that are being sent or received. */
  async clearAccount(userId?: string): Promise<void> {
    await deleteAll(root.list().files);
    if (!userId) return;
    await deleteAll(folderOf(userId).list().files);
    await deleteAll([sharedOf(userId), mediaCache.storiesOf(userId), mediaCache.spacesOf(userId)]);
  },

  clearAll: (): Promise<void> =>
    trying('clearAll', async () => {
      await deleteAll([root, stories, spaces, recordings]);
      await deleteAll(SCRATCH_FOLDERS.map(cacheFolder.folder));
    }),

  /** Deletes files that the last run has left. Call this at the start, before any transfer. */
  async removeLeftovers(userId?: string): Promise<void> {
    if (!userId) return mediaCache.clearAll();
    await trying('removeLeftovers', () =>
      deleteAll([
        transfersOf(userId),
        sharedOf(userId),
        spaces,
        ...SCRATCH_FOLDERS.map(cacheFolder.folder),
      ]),
    );
  },
};

/** The file extension for the type of a file, or else the one in its name. */
export function extensionFor({ mimeType, fileName }: CachedMedia): string {
  const known = EXTENSIONS.get(mimeType.toLowerCase());
  if (known) return known;
  const ending = fileName?.match(/\.([^.]*)$/)?.[1] ?? '';
  return (
    ending
      .toLowerCase()
      .replace(/[^a-z0-9]/g, '')
      .slice(0, 8) || 'bin'
  );
}

/** Makes an id safe for a file name, because ids also come from other people's devices. */
const plainName = (id: string) => id.replace(/[^A-Za-z0-9-]/g, '').slice(0, 64) || 'x';

const mediaIdIn = (fileName: string) => fileName.replace(/\..*/s, '');

const deleteAll = (things: { delete(): Promise<void> }[]) =>
  Promise.all(things.map((thing) => thing.delete()));

async function trying(operation: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    console.warn(`[mediaCache] ${operation} failed:`, error);
  }
}
