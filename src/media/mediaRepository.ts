import { currentSession, requireSession } from '@/core/auth/session';
import { databaseService } from '@/core/storage/databaseService';
import type { MessageMedia, MessageRecord } from '@/core/storage/messageRecord';
import { mayPickFrom, type PickSource, pickDocument } from '@/platform/media/mediaPicker';
import type { PickedFile } from '@/platform/media/pickedFile';
import { fileAt } from '@/platform/storage/files';
import { shareFile } from '@/platform/system/shareFile';
import { forAccount } from './accountFiles';
import { canBeDrawn, choosePhotoOrVideo } from './choosePhotoOrVideo';
import { sanitizeFileName, storableName } from './fileName';
import { mediaCache } from './mediaCache';
import { confirmMedia, createMedia, findMedia } from './mediaServer';
import {
  decryptToLocal,
  encryptForUpload,
  fetchCiphertext,
  MediaUnavailableError,
  type OnMediaProgress,
  putCiphertext,
} from './mediaTransfer';
import { imagePreview, type Preview, videoPreview } from './previews';
import { exceedsUploadLimit, MediaTooLargeError } from './uploadLimit';

/** Something to send: a file of this device, or bytes. */
export interface PickedMedia {
  /** Empty when there are `bytes`. */
  uri: string;
  bytes?: Uint8Array;
  kind: 'image' | 'video' | 'voice' | 'document';
  mimeType: string;
  /** In bytes, or 0 if it is not known beforehand. */
  size: number;
  fileName?: string;
  width?: number;
  height?: number;
  durationMs?: number;
  waveform?: number[];
  /** A ready-made preview. */
  thumb?: string;
  /** Taken with the camera just now, so there is no other copy. */
  isFromCamera?: boolean;
  /** Id of the message that will contain the file, if it is known beforehand. */
  messageId?: string;
}

interface Watched {
  onProgress?: OnMediaProgress;
}

type StoredMedia = NonNullable<MessageRecord['media']>;

const MAX_VIDEO_SECONDS = 600;

export class MediaRepository {
  /** Running downloads by account and media id, so that several callers share one download. */
  readonly #downloads = new Map<string, Promise<string>>();

  /** Returns a photo or video, or null if the person cancels. */
  pickFromLibrary(): Promise<PickedMedia | null> {
    const refusal = 'Allow photo library access in Settings to send photos.';
    return pick('library', refusal, MAX_VIDEO_SECONDS);
  }

  async pickFromCamera(): Promise<PickedMedia | null> {
    const picked = await pick('camera', 'Allow camera access in Settings to take photos.');
    return picked && { ...picked, isFromCamera: true };
  }

  /** @param type media type, such as "audio/*" */
  async pickDocument(type = '*/*'): Promise<PickedMedia | null> {
    const file = await pickDocument(type);
    return file && toPickedMedia(file, 'document', 'application/octet-stream');
  }

  assertSendable({ size }: PickedMedia): void {
    if (exceedsUploadLimit(size)) throw new MediaTooLargeError(size);
  }

  /** Encrypts and uploads a file. Returns the description of the file for its message. */
  uploadEncrypted(
    picked: PickedMedia,
    conversationId: string,
    { onProgress, skipPreview }: Watched & { skipPreview?: boolean } = {},
  ): Promise<MessageMedia> {
    return forAccount(async (account) => {
      this.assertSendable(picked);
      onProgress?.('preparing', 0);
      const preview = skipPreview ? picked : await previewOf(picked);
      const encrypted = await encryptForUpload(picked, account, onProgress);
      try {
        const { mediaId, upload } = await createMedia(conversationId, encrypted);
        await putCiphertext(encrypted, upload.url, account, upload.headers, onProgress);
        onProgress?.('verifying', 0);
        const objectId = await confirmMedia(mediaId);
        onProgress?.('verifying', 1);
        const { v, chunkSize, key, header, hash, plainSize } = encrypted;
        const keys = { mediaId, objectId, v, chunkSize, key, nonce: header, hash };
        return { ...keys, size: plainSize, ...describe(picked, preview) };
      } finally {
        await encrypted.dispose();
      }
    });
  }

  /** Copies the sender's own file into the cache for the sent message. Returns its new address. */
  async rememberSent(media: MessageMedia, localUri: string): Promise<string> {
    if (!localUri || !currentSession()) return localUri;
    const stored = await forAccount(({ userId }) => mediaCache.store(userId, localUri, media));
    return stored ?? localUri;
  }

  /** The address of the decrypted file, if this device has it. */
  findCached(media: StoredMedia): string | null {
    if (media.localUri && isThere(media.localUri)) return media.localUri;
    const session = currentSession();
    return (session && mediaCache.find(session.userId, media)?.uri) ?? null;
  }

  /** Returns the address of the decrypted file, and downloads it if necessary. */
  async downloadDecrypted(media: StoredMedia, { onProgress }: Watched = {}): Promise<string> {
    const cached = this.findCached(media);
    if (cached) return cached;
    const key = downloadKey(requireSession(), media);
    const isWanted = () => this.#downloads.has(key);
    const download =
      this.#downloads.get(key) ??
      fetchAndDecrypt(media, isWanted, onProgress).finally(() => this.#downloads.delete(key));
    this.#downloads.set(key, download);
    return download;
  }

  /** Opens the file in an app that the person chooses. */
  async openDocument(media: StoredMedia, watched: Watched = {}): Promise<void> {
    const uri = await this.downloadDecrypted(media, watched);
    const name = sanitizeFileName(media.fileName) ?? `file-${media.mediaId.slice(0, 8)}`;
    const copy = await forAccount(({ userId }) =>
      mediaCache.shareCopy(userId, uri, storableName(name), media.mediaId),
    );
    if (!(await shareFile(copy, media.mimeType)))
      throw new Error('Sharing is not available on this device.');
  }

  /** Deletes the file of a deleted message. A running download is deleted when it has finished. */
  async evict(media: MessageMedia | undefined): Promise<void> {
    const session = currentSession();
    if (!session || !media) return;
    this.#downloads.delete(downloadKey(session, media));
    await mediaCache.evict(session.userId, media);
  }

  /**
   * Deletes files whose messages are gone. Returns how many it has found, apart from those in
   * `gone`.
   *
   * @param gone media of deleted messages, whose files are deleted even if they are new
   */
  async sweepCache(gone: MessageMedia[] = []): Promise<number> {
    for (const media of gone) await this.evict(media);
    const session = currentSession();
    const liveIds = session && (await databaseService.getLiveMediaIds());
    return liveIds ? mediaCache.sweep(session.userId, liveIds) : 0;
  }

  /** Deletes the unsent recordings and camera files of a deleted chat. */
  async forgetRecordings(conversationId: string): Promise<void> {
    const session = currentSession();
    if (session) await mediaCache.forgetRecordings(session.userId, conversationId);
  }

  clearMediaCache(): Promise<void> {
    return mediaCache.clearAccount(currentSession()?.userId);
  }
}

export const mediaRepository = new MediaRepository();

async function pick(source: PickSource, refusal: string, maxVideoSeconds?: number) {
  if (!(await mayPickFrom(source))) throw new Error(refusal);
  const file = await choosePhotoOrVideo(source, maxVideoSeconds);
  if (!file) return null;
  if (file.isVideo) return toPickedMedia(file, 'video', 'video/mp4');
  // A photo that can't be shown here is sent as a document, because another app may be able to open
  // it.
  return toPickedMedia(file, (await canBeDrawn(file)) ? 'image' : 'document', 'image/jpeg');
}

function toPickedMedia(
  { isVideo: _, ...file }: PickedFile,
  kind: PickedMedia['kind'],
  usualType: string,
): PickedMedia {
  return { ...file, kind, mimeType: file.mimeType || usualType, size: file.size ?? 0 };
}

async function previewOf(picked: PickedMedia): Promise<Preview> {
  const { kind, uri, width, height, thumb } = picked;
  if (thumb || !uri) return picked;
  if (kind === 'image') return imagePreview(uri, width, height);
  return kind === 'video' ? videoPreview(uri, width, height) : picked;
}

function describe(picked: PickedMedia, { thumb, width, height }: Preview) {
  const { kind, mimeType, fileName, durationMs = 0, waveform } = picked;
  return {
    mimeType,
    fileName: sanitizeFileName(fileName),
    ...(width && height ? { width: Math.round(width), height: Math.round(height) } : {}),
    durationMs: Math.round(durationMs) || undefined,
    waveform: kind === 'voice' && waveform?.length ? waveform : undefined,
    thumb,
  };
}

function isThere(uri: string): boolean {
  try {
    return fileAt(uri).exists;
  } catch {
    // The address is from another system, and came to this device in a backup.
    return false;
  }
}

const downloadKey = ({ userId }: { userId: string }, { mediaId }: MessageMedia) =>
  `${userId}:${mediaId}`;

const fetchAndDecrypt = (
  media: MessageMedia,
  isWanted: () => boolean,
  onProgress?: OnMediaProgress,
) =>
  forAccount(async (account) => {
    const { url, headers } = await findMedia(media.mediaId, account.signal);
    const encrypted = await fetchCiphertext(url, account, headers, onProgress);
    try {
      const target = mediaCache.fileFor(account.userId, media);
      const uri = await decryptToLocal(encrypted, media, target, account, onProgress);
      if (isWanted()) return uri;
      await target.delete();
      throw new MediaUnavailableError();
    } finally {
      await encrypted.dispose();
    }
  });
