/*
 * Checks the keys of an attachment from unknown input, and strips a stored attachment down to what
 * may be sent.
 */
import type { MessageMedia, MessageRecord } from '@/core/storage/messageRecord';
import { isValidChunkSize } from '@/media/attachmentFormat';
import { isNumber, isObject, isText } from './untrusted';

const MAX_FIELD_LENGTH = 512;

/** The fields that any device needs to find, decrypt and open an attachment. */
export type MediaKeys = Pick<
  MessageMedia,
  'mediaId' | 'objectId' | 'key' | 'nonce' | 'hash' | 'mimeType' | 'size' | 'v' | 'chunkSize'
>;

/**
 * One bad field makes the whole result null, as an attachment can't be opened with only some of
 * them.
 */
export function parseMediaKeys(value: unknown): MediaKeys | null {
  if (!isObject(value)) return null;
  const { mediaId, objectId, key, nonce, hash, mimeType, size, v, chunkSize } = value;
  if (
    !isField(mediaId) ||
    !isField(objectId) ||
    !isField(key) ||
    !isField(nonce) ||
    !isField(hash) ||
    !isField(mimeType) ||
    !isNumber(size, 0)
  )
    return null;
  const keys = { mediaId, objectId, key, nonce, hash, mimeType, size };
  // Version 1 may be stated or missing, and a `chunkSize` beside it is dropped. Version 2 needs a
  // valid one: 65536 passes, 1023 gives null.
  if (v === undefined || v === 1) return keys;
  return v === 2 && isValidChunkSize(chunkSize) ? { ...keys, v, chunkSize } : null;
}

/** A stored attachment without the fields that stay on this device. */
export function toMessageMedia(media: NonNullable<MessageRecord['media']>): MessageMedia {
  const { localUri: _, playedAt: __, ...sent } = media;
  return sent;
}

const isField = (value: unknown): value is string => isText(value, MAX_FIELD_LENGTH);
