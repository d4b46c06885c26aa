import type { FileHandle } from 'node:fs/promises';
import type { OutgoingHttpHeaders } from 'node:http';
import type { Answer, Call } from './http.ts';

/** Returns a file, or only the requested range of it, because players seek in long media. */
export async function fileAnswer(
  call: Call,
  file: FileHandle,
  headers: OutgoingHttpHeaders,
): Promise<Answer> {
  const { size } = await file.stat();
  const range = parseRange(call.headers.range, size);
  const { start, end } = range ?? { start: 0, end: size };
  const isEmpty = start >= end;
  const body =
    isEmpty || call.method === 'HEAD' ? undefined : file.createReadStream({ start, end: end - 1 });
  if (!body) await file.close();
  if (range && isEmpty) return { status: 416, headers: { 'content-range': `bytes */${size}` } };
  return {
    status: range ? 206 : 200,
    headers: {
      ...headers,
      'accept-ranges': 'bytes',
      'content-length': end - start,
      ...(range && { 'content-range': `bytes ${start}-${end - 1}/${size}` }),
    },
    body,
  };
}

/** `end` is exclusive. A request for several ranges gets the whole file. */
function parseRange(text: string | undefined, size: number) {
  const [, first, last] = text?.match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (first) return { start: Number(first), end: last ? Math.min(Number(last) + 1, size) : size };
  return last ? { start: Math.max(size - Number(last), 0), end: size } : null;
}
