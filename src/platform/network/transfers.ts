import { File } from 'expo-file-system';
import type { LocalFile, ReadableFile } from '@/platform/storage/files';
import { HttpError } from './httpError';

export interface TransferOptions {
  /** Header names in lower case. */
  headers?: Record<string, string>;
  /** Called with a fraction from 0 to 1, which stays 0 if the size is unknown. */
  onProgress?(fraction: number): void;
  /** Aborting it ends the transfer with an `AbortError`. */
  signal?: AbortSignal;
}

/**
 * Sends the file as the body of a PUT request and returns the response, whatever its status.
 * Without a response, fails with the same error as `fetch`.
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
  /** The download of a larger file stops and fails with status 413. */
  maxBytes?: number;
  /** For a file that can change under the same address. Phones never cache downloads. */
  cache?: 'no-store';
}

/** Fails with an `HttpError` if the server refuses. A failed download leaves no file. */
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
