import { sanitizeFileName } from '@/media/fileName';
import type { AttachmentKey, SpaceAttachment } from './message';

// Other members write the attachments, and no server can check encrypted ones. So check all here.

export const MOST_ATTACHMENTS = 20;
export const UNKNOWN_TYPE = 'application/octet-stream';

/** True for an uploaded file, false for a file on this device. */
export const isWebAddress = (url: unknown): url is string =>
  typeof url === 'string' && /^https?:\/\/\S+$/.test(url);

/** Returns the attachments that can be shown, with only their known fields. */
export function attachmentsOf(list: unknown): SpaceAttachment[] {
  if (!Array.isArray(list)) return [];
  return list.slice(0, MOST_ATTACHMENTS).flatMap((given) => {
    const { id, name, mime, size, url, width, height, enc } = Object(given);
    const key = attachmentKeyOf(enc);
    if (!isWebAddress(url) || (enc && !key)) return [];
    return {
      id: typeof id === 'string' ? id : url,
      name: sanitizeFileName(name) ?? 'file',
      mime: mimeOf(mime),
      url,
      ...(isAmount(size) && { size }),
      ...(isAmount(width) && isAmount(height) && width > 0 && height > 0 && { width, height }),
      ...(key && { enc: key }),
    };
  });
}

export function attachmentKeyOf(given: unknown): AttachmentKey | undefined {
  const { key, nonce } = Object(given);
  const isText = (text: unknown, length: number) =>
    typeof text === 'string' && text.length === length;
  return isText(key, 43) && isText(nonce, 32) ? { key, nonce } : undefined;
}

/**
 * Web pages, scripts and SVG images count as plain bytes, which are only downloaded. Otherwise a
 * browser would run them.
 */
export const mimeOf = (given: unknown): string =>
  typeof given === 'string' &&
  /^[\w.+-]{1,99}\/[\w.+-]{1,100}$/.test(given) &&
  !/html|xml$|script/i.test(given)
    ? given
    : UNKNOWN_TYPE;

const isAmount = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0;
