import { HttpError } from './httpError';
import type * as phone from './transfers';

export const upload: typeof phone.upload = async (url, file, options = {}) => {
  const { headers, onProgress, signal } = options;
  const content = await (await fetch(file.uri, { signal })).blob();
  return new Promise((resolve, reject) => {
    // `fetch` does not tell how much has been sent.
    const request = new XMLHttpRequest();
    request.open('PUT', url);
    const sent = { 'content-type': 'application/octet-stream', ...headers };
    for (const [name, value] of Object.entries(sent)) request.setRequestHeader(name, value);
    request.upload.onprogress = ({ loaded, total }) => onProgress?.(total > 0 ? loaded / total : 0);
    request.onload = () => resolve({ status: request.status, body: request.responseText });
    request.onerror = () => reject(new TypeError('Failed to fetch'));
    request.onabort = () => reject(signal?.reason);
    signal?.addEventListener('abort', () => request.abort());
    request.send(content);
  });
};

export const download: typeof phone.download = async (url, target, options = {}) => {
  const { headers, onProgress, signal } = options;
  const response = await fetch(url, { headers, signal });
  if (!response.ok) throw new HttpError(response.status);
  const total = Number(response.headers.get('content-length'));
  const writer = await target.openWriter();
  let done = 0;
  try {
    const reader = response.body?.getReader();
    for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
      await writer.write(piece.value);
      done += piece.value.length;
      onProgress?.(total > 0 ? done / total : 0);
    }
    await writer.close();
  } catch (error) {
    await writer.close().catch(() => {});
    await target.delete();
    throw error;
  }
};
