import type { MessageMedia } from '@/core/storage/messageRecord';
import { mediaRepository } from './mediaRepository';

/** Maximum size of a sticker or GIF, which is in memory as a whole. */
export const MAX_EXT_MEDIA_BYTES = 8_388_608;

type ByteMeta = Pick<MessageMedia, 'mimeType' | 'fileName' | 'width' | 'height' | 'durationMs'>;

export async function uploadEncryptedBytes(
  bytes: Uint8Array,
  conversationId: string,
  meta: ByteMeta,
): Promise<MessageMedia> {
  if (bytes.length === 0) throw new Error('Empty file');
  if (bytes.length > MAX_EXT_MEDIA_BYTES) throw new Error('This file is too large to send.');
  const kind = meta.mimeType.startsWith('video/') ? 'video' : 'image';
  const picked = { ...meta, uri: '', bytes, kind, size: bytes.length } as const;
  return mediaRepository.uploadEncrypted(picked, conversationId, { skipPreview: true });
}

/** Returns the address of the decrypted file, and downloads it if necessary. */
export const getDecryptedUri = (media: MessageMedia): Promise<string> =>
  mediaRepository.downloadDecrypted(media);
