/*
 * Takes a story's photo or video from the picker to the server and back. A picked file is checked,
 * encrypted and sent to a signed URL, and the resulting reference holds what a later download
 * needs to decrypt it. Decrypted files lie in the account's story cache under the story's id, put
 * there by a download or by moving the picked file, so later requests need no network. Downloads
 * and the purge share the map of running downloads: if a download finds its entry gone when it
 * ends, the story was removed meanwhile and the new file is deleted.
 */
import { currentSession } from '@/core/auth/session';
import { callProcedure, friendlyError, supabase } from '@/core/backend';
import { tx } from '@/i18n/phrases';
import { type ActiveAccount, forAccount } from '@/media/accountFiles';
import { canBeDrawn, choosePhotoOrVideo } from '@/media/choosePhotoOrVideo';
import { extensionFor, mediaCache } from '@/media/mediaCache';
import {
  decryptToLocal,
  encryptForUpload,
  fetchCiphertext,
  MediaUnavailableError,
  putCiphertext,
} from '@/media/mediaTransfer';
import { MediaTooLargeError } from '@/media/uploadLimit';
import { mayPickFrom, type PickSource } from '@/platform/media/mediaPicker';
import type { LocalFile } from '@/platform/storage/files';
import { MAX_STORY_VIDEO_MS, type StoryMediaRef } from './storyPayload';

export const STORY_MEDIA_BUCKET = 'halu-stories';
export const MAX_STORY_MEDIA_BYTES = 49 * 2 ** 20;

/** Tolerance for videos, because cameras stop recording a moment late. */
const VIDEO_LEEWAY_MS = 500;
const ADDRESS_SECONDS = 60;
const UPLOAD_HEADERS = { 'content-type': 'application/octet-stream', 'x-upsert': 'false' };

export interface PickedStoryMedia {
  uri: string;
  kind: 'image' | 'video';
  mimeType: string;
  /** 0 if the picker doesn't report it. */
  size: number;
  width?: number;
  height?: number;
  durationMs?: number;
}

/** Its message can be shown to the person. */
export class StoryMediaError extends Error {
  override name = 'StoryMediaError';
}

const tooLarge = () => new StoryMediaError('Story media can be up to 49 MB.');
const gone = () => new StoryMediaError('This story is no longer available.');

/** Returns null if the person cancels. */
export async function pickStoryMedia(source: PickSource): Promise<PickedStoryMedia | null> {
  if (!(await mayPickFrom(source)))
    throw new StoryMediaError(
      source === 'camera'
        ? 'Allow camera access in Settings to post stories.'
        : 'Allow photo library access in Settings to post stories.',
    );
  // The picker takes seconds, so 30,000 ms becomes 30.
  const file = await choosePhotoOrVideo(source, MAX_STORY_VIDEO_MS / 1000);
  if (!file) return null;
  const { uri, isVideo, size = 0, width, height, durationMs } = file;
  const [kind, usualType] = isVideo
    ? (['video', 'video/mp4'] as const)
    : (['image', 'image/jpeg'] as const);
  // Devices refuse stories whose type doesn't match their kind.
  const mimeType = file.mimeType?.startsWith(`${kind}/`) ? file.mimeType : usualType;
  const media = { uri, kind, mimeType, size, width, height, durationMs };
  try {
    validatePicked(media);
    if (!isVideo && !(await canBeDrawn(file)))
      throw new StoryMediaError("This photo can't be shown here. Try another one.");
  } catch (error) {
    // A refused file is of no further use, so its scratch copy goes at once. An accepted one
    // stays, because the upload and adoptPickedMedia still read it.
    await mediaCache.dropScratch(uri);
    throw error;
  }
  return media;
}

/**
 * Throws if the file breaks a limit. Unknown values pass: a missing length counts as 0, and so
 * does a size that the picker didn't report. A video of 30,500 ms is accepted and one of 30,501 ms
 * is not, while the length of an image is ignored.
 */
export function validatePicked({ kind, durationMs = 0, size }: PickedStoryMedia): void {
  // Videos that a browser has recorded don't know their length and report it as infinite.
  const isTooLong =
    Number.isFinite(durationMs) && durationMs > MAX_STORY_VIDEO_MS + VIDEO_LEEWAY_MS;
  if (kind === 'video' && isTooLong)
    throw new StoryMediaError('Story videos can be up to 30 seconds. Trim it and try again.');
  if (size > MAX_STORY_MEDIA_BYTES) throw tooLarge();
}

export function uploadStoryMedia(media: PickedStoryMedia, storyId: string): Promise<StoryMediaRef> {
  return forAccount(async (account) => {
    // Encrypting comes before the server is asked for a path, so a file that can't be encrypted
    // starts no upload there.
    const encrypted = await encryptForUpload(media, account);
    try {
      const path = await callProcedure('begin_story_upload', { p_story_id: storyId });
      const { data, error } = await bucket().createSignedUploadUrl(path);
      if (error)
        throw new StoryMediaError(
          tx('Upload failed: {{reason}}', { reason: friendlyError(error) }),
        );
      await putCiphertext(encrypted, data.signedUrl, account, UPLOAD_HEADERS);
      // The reference calls the header `nonce`, and its `size` is that of the plain file, not of
      // the uploaded ciphertext.
      const { v, chunkSize, key, header: nonce, hash, plainSize: size } = encrypted;
      const { mimeType, width, height, durationMs } = media;
      return { path, v, chunkSize, key, nonce, hash, mimeType, size, width, height, durationMs };
    } finally {
      // Runs after failures too, so the encrypted copy doesn't outlive the attempt.
      await encrypted.dispose();
    }
  }).catch((error) => {
    throw error instanceof MediaTooLargeError ? tooLarge() : error;
  });
}

/**
 * Makes the picker's copy of a posted file the story's decrypted file, which is deleted with the
 * story and needs no download. Never throws.
 */
export async function adoptPickedMedia(media: PickedStoryMedia, storyId: string): Promise<void> {
  // Moving takes the file away from its place, so this is done only to the cache's own scratch
  // copies.
  if (!mediaCache.isScratch(media.uri)) return;
  await forAccount(({ userId }) => readableFile(userId, storyId, media).moveFrom(media.uri)).catch(
    (error) => console.warn('[stories] picked file not kept:', error.message),
  );
}

/** Running downloads, by account and story. Repeated requests share them. */
const downloads = new Map<string, Promise<string>>();

/** Returns the URI of the decrypted file. */
export async function downloadStoryMedia(storyId: string, media: StoryMediaRef): Promise<string> {
  const userId = currentSession()?.userId;
  if (!userId) throw new StoryMediaError('Download failed');
  const file = readableFile(userId, storyId, media);
  // An empty or absent file counts as not downloaded yet.
  if (file.size > 0) return file.uri;

  const key = `${userId}/${storyId}`;
  const download =
    downloads.get(key) ??
    forAccount(async (account) => {
      const uri = await fetchAndDecrypt(storyId, media, file, account);
      if (downloads.has(key)) return uri;
      // The story was removed during the download.
      await file.delete();
      throw gone();
    }).finally(() => downloads.delete(key));
  // Nothing is awaited between the lookup and this line, so two calls at the same time can't both
  // start a download. A call that joined a running one just stores the same promise again.
  downloads.set(key, download);
  return download;
}

async function fetchAndDecrypt(
  storyId: string,
  media: StoryMediaRef,
  target: LocalFile,
  account: ActiveAccount,
): Promise<string> {
  const { data, error } = await bucket().createSignedUrl(media.path, ADDRESS_SECONDS);
  // Status 400 or 404 is taken to mean that the file is gone. Other errors read as a failed
  // download, which may work later.
  if (error)
    throw error.status === 400 || error.status === 404
      ? gone()
      : new StoryMediaError('Download failed');
  const encrypted = await fetchCiphertext(data.signedUrl, account).catch((failure) => {
    throw failure instanceof MediaUnavailableError
      ? gone()
      : new StoryMediaError('Download failed');
  });
  try {
    const unfinished = fileOf(account.userId, storyId, 'part');
    return await decryptToLocal(encrypted, media, target, account, undefined, unfinished);
  } finally {
    await encrypted.dispose();
  }
}

/**
 * Deletes the decrypted files of all other stories, and marks their running downloads to be
 * dropped.
 */
export async function purgeStoryMediaCache(userId: string, liveIds: Set<string>): Promise<void> {
  // Cuts the account id and the slash off the key: with the account "u1", "u1/s9" gives "s9".
  // Removing the entry doesn't stop the download, which notices it at its end.
  for (const key of downloads.keys())
    if (!liveIds.has(key.slice(userId.length + 1))) downloads.delete(key);
  try {
    // The name up to its first dot is the story's id, so this also finds unfinished files ending
    // in ".part".
    for (const file of mediaCache.storiesOf(userId).list().files)
      if (!liveIds.has(file.name.replace(/\..*/, ''))) await file.delete();
  } catch (error) {
    console.warn('[stories] cache purge failed:', (error as Error).message);
  }
}

const bucket = () => supabase.storage.from(STORY_MEDIA_BUCKET);

/**
 * The upload copies the media type into the reference, so adoptPickedMedia and downloadStoryMedia
 * arrive at the same file name.
 */
const readableFile = (userId: string, storyId: string, { mimeType }: { mimeType: string }) =>
  fileOf(userId, storyId, extensionFor({ mediaId: storyId, mimeType }));

/**
 * Keeps just letters, digits and hyphens of the id, so "a/../b" becomes "ab". The id thus has no
 * dot, which the purge relies on when it reads the id back from the name.
 */
const fileOf = (userId: string, storyId: string, extension: string) =>
  mediaCache.storiesOf(userId).file(`${storyId.replace(/[^A-Za-z0-9-]/g, '')}.${extension}`);
