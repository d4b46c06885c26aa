import { currentSession } from '@/core/auth/session';
import { databaseService } from '@/core/storage/databaseService';
import { randomUUID } from '@/platform/crypto/random';
import { fileAt, type LocalFile } from '@/platform/storage/files';
import { shareFile } from '@/platform/system/shareFile';
import { forAccount } from '../accountFiles';
import { extensionFor, mediaCache } from '../mediaCache';
import type { PickedMedia } from '../mediaRepository';

/** Ids of files that are being sent, or about which the person is being asked. */
const inUse = new Set<string>();

/**
 * Moves a photo or video from the camera to a folder that is kept after the app ends, because there
 * is no other copy. The file stays until its message is stored, the file is discarded, the chat is
 * deleted, or the account signs out.
 */
export async function keepCameraFile(
  conversationId: string,
  picked: PickedMedia,
): Promise<PickedMedia> {
  const messageId = randomUUID();
  inUse.add(messageId);
  try {
    return await forAccount(async ({ userId }) => {
      const name = nameOf({ ...picked, messageId });
      const file = mediaCache.cameraFilesOf(userId, conversationId).file(name);
      await file.moveFrom(picked.uri);
      return { ...picked, messageId, uri: file.uri };
    });
  } catch (error) {
    inUse.delete(messageId);
    console.warn('[camera] file not kept:', error);
    return picked;
  }
}

/** Whether `keepCameraFile` has moved this file, so that the system has no other copy. */
export const isKeptCameraFile = ({ isFromCamera, messageId }: PickedMedia): boolean =>
  isFromCamera === true && messageId !== undefined;

/** Files of this chat that were not sent when the app ended. Release each of them afterwards. */
export async function takeLeftCameraFiles(conversationId: string): Promise<PickedMedia[]> {
  const session = currentSession();
  if (!session) return [];
  const left: PickedMedia[] = [];
  for (const file of mediaCache.cameraFilesOf(session.userId, conversationId).list().files) {
    const picked = describedBy(file);
    if (inUse.has(picked.messageId)) continue;
    inUse.add(picked.messageId);
    // The app can end after the message was stored and before its file was deleted.
    if (await databaseService.getMessage(picked.messageId)) await discardCameraFile(picked);
    else left.push(picked);
  }
  return left;
}

export const releaseCameraFile = ({ messageId = '' }: PickedMedia): void =>
  void inUse.delete(messageId);

export const discardCameraFile = ({ uri }: PickedMedia): Promise<void> =>
  fileAt(uri)
    .delete()
    .catch((error) => console.warn('[camera] file not deleted:', error));

/** Lets the person save a file that is too large to be sent. It also stays here. */
export async function shareCameraFile({ uri, mimeType }: PickedMedia): Promise<void> {
  const extension = extensionFor({ mediaId: '', mimeType });
  try {
    const copy = await forAccount(({ userId }) =>
      mediaCache.shareCopy(userId, uri, `Halu.${extension}`),
    );
    await shareFile(copy, mimeType);
  } catch (error) {
    console.warn('[camera] file not shared:', error);
  }
}

/** The file's name contains its description, so neither can exist without the other. */
function nameOf({ messageId, kind, width, height, durationMs, mimeType }: PickedMedia): string {
  const numbers = [width, height, durationMs].map((number) => Math.round(number ?? 0));
  return [messageId, kind, ...numbers, ...mimeType.split('/')].join('.');
}

function describedBy({ name, uri, size }: LocalFile) {
  const [messageId = '', kind, width, height, durationMs, ...type] = name.split('.');
  return {
    messageId,
    kind: kind as PickedMedia['kind'],
    width: Number(width) || undefined,
    height: Number(height) || undefined,
    durationMs: Number(durationMs) || undefined,
    mimeType: type.join('/'),
    isFromCamera: true,
    uri,
    size,
  };
}
