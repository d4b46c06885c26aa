/*
 * Feeds a form to `uploadedFile` in pieces of every size and expects the same file each time, then
 * checks a form that is cut off.
 */
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import type { Call } from './http.ts';
import { uploadedFile } from './uploadedFile.ts';

test('a file in a form is read completely, wherever the data is split', async () => {
  // Contains beginnings of the boundary, which must not end the file.
  const content = '\r\n--\r\n--edg\r\n\r\n--edg';
  const form = Buffer.from(
    [
      '--edge\r\nContent-Disposition: form-data; name="cacheControl"\r\n\r\n60\r\n',
      '--edge\r\nContent-Disposition: form-data; name=""; filename="blob"\r\n',
      `Content-Type: text/css\r\n\r\n${content}\r\n--edge--\r\n`,
    ].join(''),
  );
  const read = (pieces: Buffer[]) =>
    uploadedFile({
      headers: { 'content-type': 'multipart/form-data; boundary=edge' },
      request: Readable.from(pieces),
    } as unknown as Call);

  // From single bytes up to the whole form in one piece.
  for (let size = 1; size <= form.length; size++) {
    const pieces = [];
    for (let at = 0; at < form.length; at += size) pieces.push(form.subarray(at, at + size));
    const file = await read(pieces);
    expect(file).toMatchObject({ type: 'text/css', cacheControl: 'max-age=60' });
    expect((await buffer(file.content)).toString()).toBe(content);
  }
  // The last 12 bytes are exactly the closing boundary with its line breaks, so the error appears
  // only while the content is read.
  const broken = await read([form.subarray(0, -12)]);
  await expect(buffer(broken.content)).rejects.toThrow('The form ends without a whole file.');
});
