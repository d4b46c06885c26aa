/*
 * Transfers files in the browser, using XMLHttpRequest for uploads and a streamed `fetch` for
 * downloads. Both run inside `inTime`, and restart its timeout whenever data moves, so a slow
 * transfer may take long but a stalled one fails.
 */
import { HttpError } from './httpError';
import { inTime } from './inTime';
import type * as phone from './transfers';

/**
 * How long a transfer may take without progress. On Android, the packages have similar timeouts.
 */
export const UPLOAD_LIMIT_MS = 60_000;
/**
 * Also covers the wait for the response's headers.
 */
const DOWNLOAD_LIMIT_MS = 20_000;

export const upload: typeof phone.upload = (url, file, options = {}) =>
  inTime(UPLOAD_LIMIT_MS, options.signal, async (signal, restart) => {
    const { headers, onProgress } = options;
    // The file is read through its own address first, and this counts towards the first timeout.
    const content = await (await fetch(file.uri, { signal })).blob();
    return new Promise((resolve, reject) => {
      // `fetch` can't report upload progress.
      const request = new XMLHttpRequest();
      request.open('PUT', url);
      const sent = { 'content-type': 'application/octet-stream', ...headers };
      for (const [name, value] of Object.entries(sent)) request.setRequestHeader(name, value);
      request.upload.onprogress = ({ loaded, total }) => {
        restart(UPLOAD_LIMIT_MS);
        onProgress?.(total > 0 ? loaded / total : 0);
      };
      request.onload = () => resolve({ status: request.status, body: request.responseText });
      request.onerror = () => reject(new TypeError('Failed to fetch'));
      // After a timeout, `inTime` replaces this reason with a network error.
      request.onabort = () => reject(signal.reason);
      signal.addEventListener('abort', () => request.abort());
      request.send(content);
    });
  });

export const download: typeof phone.download = (url, target, options = {}) =>
  inTime(DOWNLOAD_LIMIT_MS, options.signal, async (signal, restart) => {
    const { headers, onProgress, maxBytes = Number.POSITIVE_INFINITY, cache } = options;
    const response = await fetch(url, { headers, signal, cache });
    if (!response.ok) throw new HttpError(response.status);
    // A missing header gives 0, so the progress stays 0.
    const total = Number(response.headers.get('content-length'));
    const reader = response.body?.getReader();
    const writer = await target.openWriter();
    let done = 0;
    try {
      for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
        restart(DOWNLOAD_LIMIT_MS);
        done += piece.value.length;
        // Checked before writing: with a limit of 10, two pieces of 6 bytes fail at 12, and the
        // second is not written.
        if (done > maxBytes) throw new HttpError(413);
        await writer.write(piece.value);
        onProgress?.(total > 0 ? done / total : 0);
      }
      await writer.close();
    } catch (error) {
      reader?.cancel().catch(() => {});
      // The writer is closed before the partial file is deleted. Its own failure is ignored, so
      // that the caller gets the first error.
      await writer.close().catch(() => {});
      await target.delete();
      throw error;
    }
  });
