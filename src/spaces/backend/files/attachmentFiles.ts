import { onSignedOut } from '@/core/auth/signOutSteps';
import { generateUUID } from '@/core/backend';
import { forAccount } from '@/media/accountFiles';
import { sanitizeFileName, storableName } from '@/media/fileName';
import { extensionFor, mediaCache } from '@/media/mediaCache';
import { getSodium } from '@/platform/crypto/sodium';
import type { LocalFile } from '@/platform/storage/files';
import { openLink } from '@/platform/system/otherApps';
import { shareFile } from '@/platform/system/shareFile';
import { isWebAddress, mimeOf } from '../../model/attachment';
import type { AttachmentKey, SpaceAttachment } from '../../model/message';
import { openFileBytes } from '../hosted/keys/sealedFormats';
import { SpacesError } from '../refusals';

export type Openable = Pick<SpaceAttachment, 'url' | 'name' | 'enc'> & { mime?: string };

interface Opened {
  url: string;
  opening: Promise<LocalFile>;
  file?: LocalFile;
}

/** By address and key, never by the id: its sender chooses that, and could choose another file's. */
const opened = new Map<string, Opened>();

const keyOf = (url: string, { key, nonce }: AttachmentKey) => `${key} ${nonce} ${url}`;

// The files go with all others of the account.
onSignedOut(() => opened.clear());

/** For pictures and players only. A sealed file is downloaded and opened once. */
export async function decryptedUri(attachment: Openable): Promise<string> {
  const { url, name, enc } = attachment;
  if (!enc) return url;
  const key = keyOf(url, enc);
  let entry = opened.get(key);
  // The system may have emptied the cache.
  if (!entry || entry.file?.exists === false) {
    entry = { url, opening: download(url, name, enc) };
    opened.set(key, entry);
  }
  try {
    entry.file = await entry.opening;
    return entry.file.uri;
  } catch (error) {
    if (opened.get(key) === entry) opened.delete(key);
    throw error;
  }
}

/** What can be shown without waiting. */
export const knownUri = ({ url, enc }: Openable): string | null =>
  enc ? opened.get(keyOf(url, enc))?.file?.uri || null : url;

/** A file of this device goes to another app or among the downloads: as a page, it would be ours. */
export async function openAttachment(attachment: Openable): Promise<void> {
  const uri = await decryptedUri(attachment);
  if (isWebAddress(uri)) return openLink(uri);
  const name = storableName(sanitizeFileName(attachment.name) ?? 'file');
  const copy = await forAccount(({ userId }) => mediaCache.shareCopy(userId, uri, name));
  await shareFile(copy, mimeOf(attachment.mime));
}

/** Deletes the readable copies of what has gone. */
export function forgetOpenedFiles(isGone: (url: string) => boolean): void {
  for (const [key, { url, opening }] of opened) {
    if (!isGone(url)) continue;
    opened.delete(key);
    // One that has failed has left nothing.
    opening.then((file) => file.delete()).catch(() => {});
  }
}

const download = (url: string, name: string, enc: AttachmentKey) =>
  forAccount(async ({ userId, signal }) => {
    const response = await fetch(url, { signal });
    if (!response.ok)
      throw new SpacesError('Download failed ({{status}})', { status: response.status });
    const sealed = new Uint8Array(await response.arrayBuffer());
    const bytes = openFileBytes(await getSodium(), sealed, enc);
    const extension = extensionFor({ mediaId: '', mimeType: '', fileName: name });
    const file = mediaCache.spacesOf(userId).file(`space-${generateUUID()}.${extension}`);
    if (!signal.aborted) await file.write(bytes);
    return file;
  });
