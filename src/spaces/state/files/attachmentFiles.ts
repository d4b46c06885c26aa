import { onSignedOut } from '@/core/auth/signOutSteps';
import { generateUUID, isDeviceFull } from '@/core/backend';
import { type ActiveAccount, forAccount } from '@/media/accountFiles';
import { sanitizeFileName, storableName } from '@/media/fileName';
import { extensionFor, mediaCache } from '@/media/mediaCache';
import { tempFile } from '@/media/mediaTransfer';
import { getSodium } from '@/platform/crypto/sodium';
import { HttpError } from '@/platform/network/httpError';
import { download as transfer } from '@/platform/network/transfers';
import type { LocalFile } from '@/platform/storage/files';
import { openLink } from '@/platform/system/otherApps';
import { shareFile } from '@/platform/system/shareFile';
import { openFileBytes } from '../../backend/hosted/keys/sealedFormats';
import { ownObjectUrl } from '../../backend/hosted/uploadObject';
import { SpacesError } from '../../backend/refusals';
import { isWebAddress, mimeOf } from '../../model/attachment';
import type { AttachmentKey, SpaceAttachment } from '../../model/message';

export type Openable = Pick<SpaceAttachment, 'url' | 'name' | 'enc'> & { mime?: string };

/** The bucket stores no larger files. */
const MAX_SEALED_BYTES = 52_428_816;
/** Each file is in memory while it is decrypted, and one message can have many. */
const DOWNLOADS_AT_ONCE = 2;

/** There was no connection, or the server had an error. A retry can succeed. */
export class DownloadBrokenOffError extends Error {
  override name = 'DownloadBrokenOffError';

  constructor() {
    super('Download failed. Please try again.');
  }
}

interface Opened {
  url: string;
  opening: Promise<LocalFile>;
  file?: LocalFile;
}

/**
 * Decrypted files, by URL and key. Never use the attachment's id, because its sender chooses it and
 * could choose another file's.
 */
const opened = new Map<string, Opened>();

const keyOf = (url: string, { key, nonce }: AttachmentKey) => `${key} ${nonce} ${url}`;

// The files are deleted together with all others of the account.
onSignedOut(() => opened.clear());

/** Downloads that wait for their turn. The last one is next, because it is probably on the screen. */
const waiting: { key: string; begin: () => void }[] = [];
let downloads = 0;

/**
 * Use the address for images and players only. An encrypted file is downloaded and decrypted once.
 */
export async function decryptedUri(attachment: Openable): Promise<string> {
  const { url, name, enc } = attachment;
  if (!enc) return url;
  const key = keyOf(url, enc);
  let entry = opened.get(key);
  // The system may have emptied the cache.
  if (!entry || entry.file?.exists === false) {
    entry = { url, opening: download(key, url, name, enc) };
    opened.set(key, entry);
  }
  waiting.sort((one, other) => Number(one.key === key) - Number(other.key === key));
  try {
    entry.file = await entry.opening;
    return entry.file.uri;
  } catch (error) {
    if (opened.get(key) === entry) opened.delete(key);
    throw error;
  }
}

/** The address if it can be shown at once, or null if the file has to be downloaded first. */
export const knownUri = ({ url, enc }: Openable): string | null =>
  enc ? opened.get(keyOf(url, enc))?.file?.uri || null : url;

/** Files that are being opened. Tapping one again must not save or share another copy. */
const beingOpened = new Map<string, Promise<void>>();

/**
 * Opens a web address as a link. A decrypted file is shared with another app or downloaded instead,
 * because a browser would open it as a page of our own site.
 */
export async function openAttachment(attachment: Openable): Promise<void> {
  const { url, name, mime, enc } = attachment;
  const key = enc ? keyOf(url, enc) : url;
  const open = async () => {
    const uri = await decryptedUri(attachment);
    if (isWebAddress(uri)) return openLink(uri);
    const copyName = storableName(sanitizeFileName(name) ?? 'file');
    const copy = await forAccount(({ userId }) => mediaCache.shareCopy(userId, uri, copyName));
    await shareFile(copy, mimeOf(mime));
  };
  const opening = beingOpened.get(key) ?? open().finally(() => beingOpened.delete(key));
  beingOpened.set(key, opening);
  return opening;
}

/** Deletes the decrypted copies of files that no longer exist. */
export function forgetOpenedFiles(isGone: (url: string) => boolean): void {
  for (const [key, { url, opening }] of opened) {
    if (!isGone(url)) continue;
    opened.delete(key);
    // A failed download left no file.
    opening.then((file) => file.delete()).catch(() => {});
  }
}

const download = (key: string, url: string, name: string, enc: AttachmentKey) =>
  forAccount((account) =>
    inTurn(key, async () => {
      const bytes = openFileBytes(await getSodium(), await sealedBytes(url, account), enc);
      const extension = extensionFor({ mediaId: '', mimeType: '', fileName: name });
      const file = mediaCache.spacesOf(account.userId).file(`space-${generateUUID()}.${extension}`);
      if (!account.signal.aborted) await file.write(bytes);
      return file;
    }),
  );

async function inTurn<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
  if (downloads < DOWNLOADS_AT_ONCE) downloads++;
  else await new Promise<void>((begin) => waiting.push({ key, begin }));
  try {
    return await work();
  } finally {
    const next = waiting.pop();
    if (next) next.begin();
    else downloads--;
  }
}

async function sealedBytes(url: string, account: ActiveAccount): Promise<Uint8Array> {
  // Load files only from our own storage. Members choose the addresses, and a slow host of theirs
  // could block all other downloads.
  const address = ownObjectUrl(url);
  if (!address) throw new SpacesError('This file could not be decrypted.');
  const { file, dispose } = tempFile(account);
  try {
    await transfer(address, file, { signal: account.signal, maxBytes: MAX_SEALED_BYTES });
    return await file.read();
  } catch (error) {
    if (error instanceof HttpError && error.status < 500)
      throw new SpacesError('Download failed ({{status}})', { status: error.status });
    throw isDeviceFull(error) ? error : new DownloadBrokenOffError();
  } finally {
    await dispose();
  }
}
