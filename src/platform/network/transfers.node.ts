import { openAsBlob } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type * as phone from './transfers';

export { download } from './transfers.web';

export const upload: typeof phone.upload = async (url, file, options = {}) => {
  const { headers, onProgress, signal } = options;
  const response = await fetch(url, {
    method: 'PUT',
    headers: { 'content-type': 'application/octet-stream', ...headers },
    body: await thisDevice.step(() => openAsBlob(fileURLToPath(file.uri))),
    signal,
  });
  onProgress?.(1);
  return { status: response.status, body: await response.text() };
};
