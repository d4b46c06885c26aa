import { HttpError } from '@/platform/network/httpError';
import { inTime } from '@/platform/network/inTime';
import { fileAt, type PieceReader } from '@/platform/storage/files';

const ANSWER_LIMIT_MS = 20_000;
const READING_LIMIT_MS = 5 * 60_000;

/** Reads the whole content of a file of this device or of a web address. */
export async function readUriBytes(uri: string, cancelled?: AbortSignal): Promise<Uint8Array> {
  if (uri.startsWith('file:')) return fileAt(uri).read();
  return inTime(ANSWER_LIMIT_MS, cancelled, async (signal, restart) => {
    const response = await fetch(uri, { signal });
    // Don't return the content of an error page.
    if (!response.ok) throw new HttpError(response.status);
    restart(READING_LIMIT_MS);
    return new Uint8Array(await response.arrayBuffer());
  });
}

/** Reads bytes in memory like a file. */
export function readerOver(bytes: Uint8Array): PieceReader {
  let at = 0;
  return {
    size: bytes.length,
    async read(length) {
      at += length;
      return bytes.subarray(at - length, at);
    },
    close: async () => {},
  };
}
