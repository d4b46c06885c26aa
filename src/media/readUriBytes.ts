import { HttpError } from '@/platform/network/httpError';
import { fileAt, type PieceReader } from '@/platform/storage/files';

/** The whole content of a file of this device or of an address. */
export async function readUriBytes(uri: string): Promise<Uint8Array> {
  if (uri.startsWith('file:')) return fileAt(uri).read();
  const response = await fetch(uri);
  // The page that tells of the failure is not what was asked for.
  if (!response.ok) throw new HttpError(response.status);
  return new Uint8Array(await response.arrayBuffer());
}

/** For what lies in memory and is to be read like a file. */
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
