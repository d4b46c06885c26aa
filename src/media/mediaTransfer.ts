/*
 * Converts and moves the contents of files between this device and the server. To send,
 * `encryptForUpload` writes an encrypted temporary file, which `putCiphertext` uploads. To
 * receive, `fetchCiphertext` downloads such a file and `decryptToLocal` turns it into the readable
 * target. An encrypted file that is returned belongs to the caller, who has to dispose of it,
 * while after an error it is deleted here. The signal of the account ends all of this work:
 * requests receive it directly, and streams check it between pieces.
 */
import { decryptBlob } from '@/core/crypto/blob';
import type { MessageMedia } from '@/core/storage/messageRecord';
import { tx } from '@/i18n/phrases';
import { getSodium } from '@/platform/crypto/sodium';
import { HttpError } from '@/platform/network/httpError';
import { download, upload } from '@/platform/network/transfers';
import {
  fileAt,
  type LocalFile,
  type PieceReader,
  type PieceWriter,
} from '@/platform/storage/files';
import type { ActiveAccount } from './accountFiles';
import {
  ATTACHMENT_FORMAT_V2,
  decryptStream,
  type EncryptedAttachment,
  encryptStream,
} from './attachmentFormat';
import { mediaCache } from './mediaCache';
import { readerOver, readUriBytes } from './readUriBytes';
import { exceedsUploadLimit, MediaTooLargeError } from './uploadLimit';

export type MediaPhase =
  'preparing' | 'encrypting' | 'uploading' | 'verifying' | 'downloading' | 'decrypting';

/** Called with the progress of each phase, from 0 to 1. */
export type OnMediaProgress = (phase: MediaPhase, fraction: number) => void;

/** A temporary file, which exists until `dispose` is called. */
export interface TempFile {
  file: LocalFile;
  dispose(): Promise<void>;
}

/**
 * Holds the keys together with the encrypted file, so it must not be sent or stored as a whole.
 * Call `dispose` once the upload has ended, whether it worked or not.
 */
export interface EncryptedUpload extends EncryptedAttachment, TempFile {
  v: typeof ATTACHMENT_FORMAT_V2;
}

/** How a message or a story describes its file. */
type MediaKeys = Pick<MessageMedia, 'v' | 'chunkSize' | 'key' | 'nonce' | 'hash'>;

export class MediaUnavailableError extends Error {
  override name = 'MediaUnavailableError';

  constructor() {
    super('This file is no longer available.');
  }
}

/**
 * Encrypts `bytes` if they are given, otherwise the file at `uri`, which can be on this device or
 * on the web.
 */
export async function encryptForUpload(
  source: { uri?: string; bytes?: Uint8Array },
  account: ActiveAccount,
  onProgress?: OnMediaProgress,
): Promise<EncryptedUpload> {
  const encrypted = tempFile(account);
  try {
    const sodium = await getSodium();
    const reader = await openSource(source);
    const keys = await convert(reader, encrypted.file, (writer) => {
      // The size is known only once the source is open. Throwing inside `convert` still closes the
      // reader and the writer, and nothing has been encrypted yet.
      if (exceedsUploadLimit(reader.size)) throw new MediaTooLargeError(reader.size);
      return encryptStream(sodium, reader, writer, stoppable('encrypting', account, onProgress));
    });
    return { ...keys, ...encrypted, v: ATTACHMENT_FORMAT_V2 };
  } catch (error) {
    await encrypted.dispose();
    throw error;
  }
}

export async function putCiphertext(
  { file }: TempFile,
  url: string,
  { signal }: ActiveAccount,
  headers: Record<string, string> = {},
  onProgress?: OnMediaProgress,
): Promise<void> {
  const report = (fraction: number) => onProgress?.('uploading', fraction);
  report(0);
  const { status, body } = await upload(url, file, { headers, signal, onProgress: report });
  // The hosted storage returns status 400 for nearly every error. The real status is in the body.
  if (status === 413 || /"statusCode": *"?413\b/.test(body)) throw new MediaTooLargeError();
  // Any status outside 200 to 299 is an error here, because `upload` returns the status for this
  // check.
  if (status < 200 || status >= 300) {
    console.warn('[media] upload failed:', status, body.slice(0, 200));
    throw new Error(tx('Upload failed ({{status}}). Please try again.', { status }));
  }
  report(1);
}

export async function fetchCiphertext(
  url: string,
  account: ActiveAccount,
  headers: Record<string, string> = {},
  onProgress?: OnMediaProgress,
): Promise<TempFile> {
  const report = (fraction: number) => onProgress?.('downloading', fraction);
  report(0);
  const encrypted = tempFile(account);
  try {
    const { signal } = account;
    await download(url, encrypted.file, { headers, signal, onProgress: report });
  } catch (error) {
    await encrypted.dispose();
    // Both statuses are taken to mean that the file is gone for good. Everything else, including
    // an aborted request, becomes an error that suggests another attempt.
    const isGone = error instanceof HttpError && [400, 404].includes(error.status);
    throw isGone ? new MediaUnavailableError() : new Error('Download failed. Please try again.');
  }
  report(1);
  return encrypted;
}

/**
 * Decrypts a downloaded file, and returns the address of the target. The target is only created
 * once the whole file has proved to be genuine. Until then, the content is in `unfinished`.
 */
export async function decryptToLocal(
  { file }: TempFile,
  media: MediaKeys,
  target: LocalFile,
  account: ActiveAccount,
  onProgress?: OnMediaProgress,
  unfinished?: LocalFile,
): Promise<string> {
  const { v, key, nonce, hash, chunkSize = 0 } = media;
  const report = stoppable('decrypting', account, onProgress);
  // Also throws if the account's signal was aborted already, before a temporary file is set up.
  report(0);
  const plain = tempFile(account, unfinished);
  try {
    const sodium = await getSodium();
    // Version 2 is decrypted piece by piece, with progress and a check of the signal. Any other
    // version is read into memory as a whole and decrypted in one step, without either.
    if (v === ATTACHMENT_FORMAT_V2) {
      const reader = await file.openReader();
      // In version 2, the `nonce` field of the message carries the header of the stream.
      const keys = { key, header: nonce, chunkSize, hash };
      await convert(reader, plain.file, (writer) =>
        decryptStream(sodium, reader, writer, keys, report),
      );
    } else await plain.file.write(decryptBlob(sodium, await file.read(), key, nonce, hash));
    // Reached only if decryption didn't throw, and after `convert` has closed the writer, so the
    // target never holds a partial file.
    await target.moveFrom(plain.file.uri);
    return target.uri;
  } finally {
    // Runs after success too. The file has been moved by then, and `dispose` ignores a delete that
    // fails.
    await plain.dispose();
  }
}

/**
 * Passing undefined as `file` creates a new temporary file. Failed deletes are ignored, so that
 * cleaning up can't replace the error that led to it.
 */
export function tempFile({ userId }: ActiveAccount, file = mediaCache.tempFile(userId)): TempFile {
  return { file, dispose: () => file.delete().catch(() => {}) };
}

/** Requests can be aborted, but a stream has to check between its pieces whether to continue. */
function stoppable(phase: MediaPhase, { signal }: ActiveAccount, onProgress?: OnMediaProgress) {
  // The stream calls this as its progress function, and the thrown error is what stops it. The
  // check therefore has to run even if nobody listens to the progress.
  return (fraction: number) => {
    if (signal.aborted) throw new Error('Not signed in');
    onProgress?.(phase, fraction);
  };
}

/**
 * `bytes` win over `uri`, even if they are empty, because an empty array is still truthy.
 */
async function openSource({ uri, bytes }: { uri?: string; bytes?: Uint8Array }) {
  if (bytes) return readerOver(bytes);
  if (!uri) throw new Error('Nothing to send');
  // Web and `data:` addresses are read into memory completely, while a local file is read in
  // pieces.
  const isRemote = /^(https?|data):/.test(uri);
  try {
    return isRemote ? readerOver(await readUriBytes(uri)) : await fileAt(uri).openReader();
  } catch {
    throw new Error(isRemote ? 'Could not read the file' : 'The file is no longer on this device.');
  }
}

/**
 * Takes over the reader and closes it in every case, even if the writer can't be opened.
 */
async function convert<T>(
  reader: PieceReader,
  target: LocalFile,
  work: (writer: PieceWriter) => Promise<T>,
): Promise<T> {
  try {
    const writer = await target.openWriter();
    try {
      // The `await` is needed: without it, `finally` would close the writer while `work` is still
      // writing.
      return await work(writer);
    } finally {
      await writer.close();
    }
  } finally {
    await reader.close();
  }
}
