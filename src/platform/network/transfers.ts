import { File } from 'expo-file-system';
import type { LocalFile, ReadableFile } from '@/platform/storage/files';
import { HttpError } from './httpError';

export interface TransferOptions {
  /** Names in lower case. */
  headers?: Record<string, string>;
  /** From 0 to 1; stays 0 where the server does not tell the size. */
  onProgress?(fraction: number): void;
  /** Ends the transfer with an `AbortError`. */
  signal?: AbortSignal;
}

/**
 * Sends the content as the whole body of a PUT and gives the answer, whatever its status. Fails as
 * `fetch` does when there is none.
 */
export async function upload(
  url: string,
  file: ReadableFile,
  { headers, onProgress, signal }: TransferOptions = {},
): Promise<{ status: number; body: string }> {
  const task = new File(file.uri).createUploadTask(url, {
    httpMethod: 'PUT',
    headers: { 'content-type': 'application/octet-stream', ...headers },
    onProgress: ({ bytesSent, totalBytes }) => onProgress?.(fraction(bytesSent, totalBytes)),
    signal,
  });
  try {
    return await task.uploadAsync();
  } catch (error) {
    throw signal?.aborted ? error : new TypeError('Network request failed', { cause: error });
  }
}

export interface DownloadOptions extends TransferOptions {
  /** A larger file is not downloaded any further, and fails with status 413. */
  maxBytes?: number;
}

/** Fails with an `HttpError` when the server refuses. A failed download leaves no file behind. */
export async function download(
  url: string,
  target: LocalFile,
  { headers, onProgress, signal, maxBytes = Number.POSITIVE_INFINITY }: DownloadOptions = {},
): Promise<void> {
  const file = new File(target.uri);
  file.parentDirectory.create({ intermediates: true, idempotent: true });
  const request = new AbortController();
  const end = () => request.abort(signal?.reason);
  if (signal?.aborted) end();
  signal?.addEventListener('abort', end);
  let isTooLarge = false;
  try {
    await File.downloadFileAsync(url, file, {
      idempotent: true,
      headers,
      onProgress: ({ bytesWritten, totalBytes }) => {
        isTooLarge = Math.max(bytesWritten, totalBytes) > maxBytes;
        if (isTooLarge) end();
        else onProgress?.(fraction(bytesWritten, totalBytes));
      },
      signal: request.signal,
    });
    if (isTooLarge) throw new HttpError(413);
  } catch (error) {
    await target.delete();
    const status = isTooLarge ? 413 : /response has status: (\d+)/.exec(String(error))?.[1];
    throw status ? new HttpError(Number(status)) : error;
  } finally {
    signal?.removeEventListener('abort', end);
  }
}

const fraction = (done: number, total: number) => (total > 0 ? done / total : 0);
