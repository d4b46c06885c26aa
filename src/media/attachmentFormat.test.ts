/*
 * Checks the attachment format by passing files through encryptStream and decryptStream in memory.
 * Valid files must come back unchanged, with the expected size and progress, while damaged files
 * and wrong keys must fail with a specific message. The failure cases start from two small files
 * that are encrypted once while the module loads, and each case changes a copy or a single key
 * field.
 */
import { expect, test } from 'vitest';
import { getSodium } from '@/platform/crypto/sodium';
import type { PieceWriter } from '@/platform/storage/files';
import written from './attachment.fixture.json';
import {
  type AttachmentKeys,
  DEFAULT_CHUNK_SIZE,
  decryptStream,
  encryptedSizeFor,
  encryptStream,
} from './attachmentFormat';
import { readerOver } from './readUriBytes';

/**
 * The smallest chunk size that isValidChunkSize accepts, which keeps the damaged files short.
 */
const CHUNK = 1024;
/**
 * Awaited at the top level, because the files and tables below need it before any test runs.
 */
const sodium = await getSodium();

test('a file that an earlier version of the app has encrypted can still be read', async () => {
  const file = sodium.from_base64(written.file);
  // The hash in upper case must also match, since the decryptor lowercases it before comparing.
  const keys = { ...written, hash: written.hash.toUpperCase() };
  expect(new TextDecoder().decode(await decrypted(file, keys))).toBe('Halu '.repeat(220));
});

// Each chunk adds 17 bytes, and an empty file still has one chunk. 65,537 bytes need two chunks,
// so they become 65,537 + 34 = 65,571.
test.each([
  [0, 17],
  [1, 18],
  [65_535, 65_552],
  [65_536, 65_553],
  [65_537, 65_571],
  // The file is read in more than one piece.
  [20 * 65_536, 20 * 65_553],
])(
  'a file of %d bytes takes %d when encrypted, and is decrypted unchanged',
  async (plainSize, encryptedSize) => {
    const plain = new Uint8Array(plainSize).map((_, i) => i * 7);
    const steps: number[] = [];
    const { file, ...keys } = await encrypted(plain, DEFAULT_CHUNK_SIZE, (part) =>
      steps.push(part),
    );
    expect(keys).toMatchObject({ plainSize, encryptedSize });
    expect([file.length, encryptedSizeFor(plainSize)]).toEqual([encryptedSize, encryptedSize]);
    // A piece holds 8 chunks, so 20 chunks are read as 8, 8 and 4, which gives 8/20, 16/20 and 1.
    // The other sizes fit in one piece.
    expect(steps).toEqual(plainSize > 10 * 65_536 ? [0.4, 0.8, 1] : [1]);
    expect((await decrypted(file, keys)).equals(plain)).toBe(true);
  },
);

test('no two files have the same key', async () => {
  const plain = new Uint8Array(10);
  const [one, other] = [await encrypted(plain), await encrypted(plain)];
  expect(one.key).not.toBe(other.key);
});

test('a file that shrinks while it is read is not sent', async () => {
  // The reader announces 11 bytes but has only 10, so the first read comes back shorter than
  // requested.
  const reader = { ...readerOver(new Uint8Array(10)), size: 11 };
  await expect(encryptStream(sodium, reader, collector())).rejects.toThrow(
    'The file changed while it was being encrypted.',
  );
});

/** An encrypted file with two whole chunks and one of 10 bytes. */
const sent = await encrypted(new Uint8Array(2 * CHUNK + 10), CHUNK);
/**
 * Its only chunk is full, so bytes added behind it form a chunk of their own instead of
 * lengthening the last one.
 */
const whole = await encrypted(new Uint8Array(CHUNK), CHUNK);
const SEALED = CHUNK + 17;
/**
 * Joins byte ranges of the encrypted file. A range without an end goes up to the end of the file.
 */
const pieces = (...places: [number, number?][]) =>
  Buffer.concat(places.map(([from, to]) => sent.file.subarray(from, to)));

// The cut position decides which check fails. After 1041 bytes for the first chunk, a rest of 20
// bytes is long enough to be opened but fails authentication, while 16 bytes are fewer than the 17
// that every chunk needs. A cut between chunks is noticed only in finish, because no chunk was
// marked as the last. Byte 1500 lies in the second chunk.
test.each([
  ['empty', sent, new Uint8Array(), 'Attachment was truncated'],
  ['cut between two chunks', sent, pieces([0, 2 * SEALED]), 'Attachment was truncated'],
  ['cut in a chunk', sent, pieces([0, SEALED + 20]), 'tampered, reordered or corrupt'],
  ['cut near the start of a chunk', sent, pieces([0, SEALED + 16]), 'has an invalid size'],
  ['reordered', sent, pieces([SEALED, 2 * SEALED], [0, SEALED], [2 * SEALED]), 'tampered'],
  ['changed', sent, sent.file.map((byte, i) => (i === 1500 ? byte ^ 1 : byte)), 'tampered'],
  ['longer', whole, Buffer.concat([whole.file, Buffer.alloc(20)]), 'data after the end'],
  ['marked as unfinished', ...sealed(10, 0), 'Attachment was truncated'],
  ['marked in another way', ...sealed(CHUNK, 1), 'Unsupported attachment chunk tag'],
])('a file that is %s is refused', async (_, keys, file, reason) => {
  // Turns the rejection into a value, so that name and message are compared together. If
  // decryption succeeded, the resulting buffer would fail the comparison.
  const failure = await decrypted(file, keys).catch((error) => error);
  expect([failure.name, failure.message]).toEqual([
    'DecryptionError',
    expect.stringContaining(reason),
  ]);
});

// A wrong hash is noticed only in finish, after all chunks were opened. The other values are
// refused by the decryptor's constructor, before anything is read. The two chunk sizes lie just
// outside the range of 1024 to 4,194,304.
test.each([
  [{ hash: '0'.repeat(64) }, 'Media integrity check failed'],
  [{ key: `${sent.key}=` }, 'Malformed attachment key'],
  [{ key: sent.header }, 'Malformed attachment key'],
  [{ header: sent.key }, 'Malformed attachment key'],
  [{ chunkSize: 1023 }, 'Unsupported attachment chunk size'],
  [{ chunkSize: 4_194_305 }, 'Unsupported attachment chunk size'],
])('a message with a wrong %o cannot decrypt its file', async (wrong, reason) => {
  await expect(decrypted(sent.file, { ...sent, ...wrong })).rejects.toThrow(reason);
});

async function encrypted(
  plain: Uint8Array,
  chunkSize?: number,
  onProgress?: (fraction: number) => void,
) {
  const writer = collector();
  const keys = await encryptStream(sodium, readerOver(plain), writer, onProgress, chunkSize);
  return { ...keys, file: Buffer.concat(writer.pieces) };
}

async function decrypted(file: Uint8Array, keys: AttachmentKeys) {
  const writer = collector();
  await decryptStream(sodium, readerOver(file), writer, keys);
  return Buffer.concat(writer.pieces);
}

/** A file with one chunk and any tag, which the app itself never creates. */
function sealed(length: number, tag: number): [AttachmentKeys, Uint8Array] {
  const key = sodium.crypto_secretstream_xchacha20poly1305_keygen();
  const { state, header } = sodium.crypto_secretstream_xchacha20poly1305_init_push(key);
  const text = new Uint8Array(length);
  // Calls libsodium directly, because AttachmentEncryptor sets the tag itself and would refuse to
  // finish without a last chunk.
  const file = sodium.crypto_secretstream_xchacha20poly1305_push(state, text, null, tag);
  const [keyText, headerText] = [sodium.to_base64(key), sodium.to_base64(header)];
  return [{ key: keyText, header: headerText, chunkSize: CHUNK, hash: '' }, file];
}

function collector(): PieceWriter & { pieces: Uint8Array[] } {
  const pieces: Uint8Array[] = [];
  return { pieces, write: async (bytes) => void pieces.push(bytes), close: async () => {} };
}
