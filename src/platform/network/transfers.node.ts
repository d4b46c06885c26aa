/*
 * Uploads with `fetch` under Node, and shares the download with browsers.
 */
import { openAsBlob } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { inTime } from './inTime';
import type * as phone from './transfers';
import { UPLOAD_LIMIT_MS } from './transfers.web';

export { download } from './transfers.web';

/**
 * The timeout is never restarted here, so it limits the whole upload.
 */
export const upload: typeof phone.upload = (url, file, options = {}) =>
  inTime(UPLOAD_LIMIT_MS, options.signal, async (signal) => {
    const response = await fetch(url, {
      method: 'PUT',
      headers: { 'content-type': 'application/octet-stream', ...options.headers },
      body: await thisDevice.step(() => openAsBlob(fileURLToPath(file.uri))),
      signal,
    });
    // `fetch` reports no upload progress, so the sole report comes once the server has answered.
    options.onProgress?.(1);
    return { status: response.status, body: await response.text() };
  });
