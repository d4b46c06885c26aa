/*
 * Holds the size limits for attachments and writes sizes as text. The upload limit is compared
 * with the encrypted size, which is calculated from the plain size.
 */
import { tx } from '@/i18n/phrases';
import { encryptedSizeFor } from './attachmentFormat';

/** Maximum size of an encrypted file that the backend accepts. */
export const MAX_ENCRYPTED_BYTES = 52_428_800;
/** Larger photos are only downloaded after a tap. */
export const AUTO_DOWNLOAD_MAX_BYTES = 8_388_608;

const KB = 1024;
const MB = 1024 * KB;

export const exceedsUploadLimit = (plainSize: number): boolean =>
  encryptedSizeFor(plainSize) > MAX_ENCRYPTED_BYTES;

export class MediaTooLargeError extends Error {
  override name = 'MediaTooLargeError';

  /**
   * Without a size, the message names only the limit.
   */
  constructor(plainSize = 0) {
    super(
      plainSize > 0
        ? tx('This file is {{size}}. Halu can send files up to 50 MB.', {
            size: formatBytes(plainSize),
          })
        : 'Halu can send files up to 50 MB.',
    );
  }
}

export function formatBytes(bytes: number): string {
  // The range is negated so that NaN, which fails every comparison, also gives an empty text.
  if (!(bytes >= 0 && bytes < Number.POSITIVE_INFINITY)) return '';
  if (bytes < KB) return `${bytes} B`;
  return bytes < MB ? `${(bytes / KB).toFixed(0)} KB` : `${(bytes / MB).toFixed(1)} MB`;
}
