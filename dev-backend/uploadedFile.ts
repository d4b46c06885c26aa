import { type Call, Refusal, readPieces } from './http.ts';

export interface UploadedFile {
  type: string;
  cacheControl: string | undefined;
  /** Read as it arrives, so that a file is never in memory as a whole. */
  content: AsyncIterable<Buffer>;
}

const FIELD_LIMIT_BYTES = 16 * 1024;

/** Returns the uploaded file. The client sends bytes as the body, and a Blob within a form. */
export async function uploadedFile(call: Call): Promise<UploadedFile> {
  const type = call.headers['content-type'] ?? 'application/octet-stream';
  const boundary = type.match(/^multipart\/form-data;.*boundary="?([^";]+)/i)?.[1];
  if (boundary) return fileInForm(readPieces(call), `\r\n--${boundary}`);
  return { type, cacheControl: call.headers['cache-control'], content: readPieces(call) };
}

async function fileInForm(body: AsyncIterable<Buffer>, boundary: string): Promise<UploadedFile> {
  const source = body[Symbol.asyncIterator]();
  // The first boundary lacks the line break that all others start with.
  let rest = Buffer.from('\r\n');

  async function* upTo(mark: string) {
    for (;;) {
      const at = rest.indexOf(mark);
      // If the mark is not found, its beginning may still be in the last bytes.
      const end = at < 0 ? Math.max(rest.length - mark.length + 1, 0) : at;
      const piece = rest.subarray(0, end);
      rest = rest.subarray(at < 0 ? end : end + mark.length);
      if (piece.length) yield piece;
      if (at >= 0) return;
      const { value, done } = await source.next();
      if (done) throw new Refusal(400, 'InvalidRequest', 'The form ends without a whole file.');
      rest = Buffer.concat([rest, value]);
    }
  }

  let cacheControl: string | undefined;
  await readText(upTo(boundary));
  for (;;) {
    const headers = await readText(upTo('\r\n\r\n'));
    const content = upTo(boundary);
    if (/; *filename/i.test(headers)) {
      const type = headers.match(/^content-type: *([ -~]+)/im)?.[1] ?? 'application/octet-stream';
      return { type, cacheControl, content };
    }
    const value = await readText(content);
    if (/; *name="?cacheControl/i.test(headers)) cacheControl = `max-age=${value}`;
  }
}

async function readText(pieces: AsyncIterable<Buffer>) {
  let text = '';
  for await (const piece of pieces) {
    text += piece.toString('latin1');
    if (text.length > FIELD_LIMIT_BYTES)
      throw new Refusal(400, 'InvalidRequest', 'A field of the form is too long.');
  }
  return text;
}
