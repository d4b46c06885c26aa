import { currentSession } from '@/core/auth/session';
import { databaseService } from '@/core/storage/databaseService';
import { randomUUID } from '@/platform/crypto/random';
import { fileAt, type LocalFile } from '@/platform/storage/files';
import { forAccount } from '../accountFiles';
import { mediaCache } from '../mediaCache';
import type { PickedMedia } from '../mediaRepository';

/** Ids of files that are being sent, or about which the person is being asked. */
const inUse = new Set<string>();

/**
 * Moves a photo or video from the camera to where it survives the app, because there is no other
 * copy. It stays until it is a message or discarded, the chat is deleted, or the account signs out.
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

/** Whether this is such a file, and not one that the system also has elsewhere. */
export const isKeptCameraFile = ({ isFromCamera, messageId }: PickedMedia): boolean =>
  isFromCamera === true && messageId !== undefined;

/** Files that an ended app has left in this chat. Release each of them afterwards. */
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

/** The name describes the file, so that both are there or neither. */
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
