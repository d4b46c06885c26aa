import { concat, isB64Key, KEY_LEN, wipe } from '@/core/crypto/bytes';
import { DecryptionError } from '@/core/crypto/decryptionErrors';
import type { Sodium } from '@/platform/crypto/sodium';
import type { PieceReader, PieceWriter } from '@/platform/storage/files';

export const ATTACHMENT_FORMAT_V2 = 2;
export const DEFAULT_CHUNK_SIZE = 65_536;
const MIN_CHUNK_SIZE = 1024;
const MAX_CHUNK_SIZE = 4_194_304;
/** Number of bytes that encryption adds to each chunk. */
export const STREAM_ABYTES = 17;
const HEADER_LEN = 24;
const HASH_LEN = 32;
/** Bytes that are read and written at once. Between two pieces, the app can do other work. */
const PIECE_SIZE = 524_288;

/** Everything that is needed to decrypt a file. It is sent inside the encrypted message. */
export interface AttachmentKeys {
  key: string;
  header: string;
  chunkSize: number;
  /** BLAKE2b hash of the encrypted file, in hex. */
  hash: string;
}

export interface EncryptedAttachment extends AttachmentKeys {
  encryptedSize: number;
  plainSize: number;
}

/** Called between two pieces with the progress from 0 to 1. An error from it ends the work. */
export type OnProgress = (fraction: number) => void;

/** The chunk size is in bytes of the decrypted file. Each sender chooses its own. */
export const isValidChunkSize = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= MIN_CHUNK_SIZE && Number(value) <= MAX_CHUNK_SIZE;

/** An empty file has one chunk, too. */
export const chunkCount = (plainSize: number, chunkSize = DEFAULT_CHUNK_SIZE): number =>
  Math.max(1, Math.ceil(plainSize / chunkSize));

export const encryptedSizeFor = (plainSize: number, chunkSize = DEFAULT_CHUNK_SIZE): number =>
  plainSize + chunkCount(plainSize, chunkSize) * STREAM_ABYTES;

/** Encrypts a file. Keeps only one piece in memory, however large the file is. */
export async function encryptStream(
  sodium: Sodium,
  reader: PieceReader,
  writer: PieceWriter,
  onProgress: OnProgress = () => {},
  chunkSize = DEFAULT_CHUNK_SIZE,
): Promise<EncryptedAttachment> {
  const encryptor = new AttachmentEncryptor(sodium, chunkSize);
  const pieceSize = chunksPerPiece(chunkSize) * chunkSize;
  for (let left = reader.size; !encryptor.isFinished; ) {
    const wanted = Math.min(pieceSize, left);
    const piece = await reader.read(wanted);
    if (piece.length !== wanted) throw new Error('The file changed while it was being encrypted.');
    left -= wanted;
    const chunks = cut(piece, chunkSize).map((chunk, i, { length }) =>
      encryptor.push(chunk, left === 0 && i === length - 1),
    );
    await writer.write(concat(...chunks));
    onProgress(reader.size > 0 ? 1 - left / reader.size : 1);
  }
  return encryptor.finish();
}

/** Decrypts a file. If this fails, delete what was written, because it can't be trusted. */
export async function decryptStream(
  sodium: Sodium,
  reader: PieceReader,
  writer: PieceWriter,
  keys: AttachmentKeys,
  onProgress: OnProgress = () => {},
): Promise<void> {
  const decryptor = new AttachmentDecryptor(sodium, keys);
  const pieceSize = chunksPerPiece(keys.chunkSize) * decryptor.cipherChunkSize;
  for (let done = 0; done < reader.size; ) {
    const piece = await reader.read(pieceSize);
    if (piece.length === 0) throw new DecryptionError('Attachment was truncated');
    done += piece.length;
    const chunks = cut(piece, decryptor.cipherChunkSize).map((chunk) => decryptor.pull(chunk));
    await writer.write(concat(...chunks));
    onProgress(done / reader.size);
  }
  decryptor.finish();
}

/**
 * Encrypts one file with its own key. The encrypted file consists only of its chunks, in order.
 * Each chunk is authenticated together with its position, and the last one is marked.
 */
export class AttachmentEncryptor {
  readonly #sodium: Sodium;
  readonly #chunkSize: number;
  readonly #key: string;
  readonly #header: string;
  readonly #stream: unknown;
  readonly #hash: unknown;
  #encryptedSize = 0;
  #plainSize = 0;
  #isFinished = false;

  constructor(sodium: Sodium, chunkSize = DEFAULT_CHUNK_SIZE) {
    if (!isValidChunkSize(chunkSize)) throw new Error('Invalid chunk size');
    const key = sodium.crypto_secretstream_xchacha20poly1305_keygen();
    const { state, header } = sodium.crypto_secretstream_xchacha20poly1305_init_push(key);
    this.#sodium = sodium;
    this.#chunkSize = chunkSize;
    this.#key = sodium.to_base64(key);
    this.#header = sodium.to_base64(header);
    this.#stream = state;
    this.#hash = sodium.crypto_generichash_init(null, HASH_LEN);
    wipe(key);
  }

  get isFinished(): boolean {
    return this.#isFinished;
  }

  push(chunk: Uint8Array, isLast: boolean): Uint8Array {
    if (this.#isFinished) throw new Error('Stream already finished');
    if (chunk.length > this.#chunkSize) throw new Error('Chunk larger than chunk size');
    if (!isLast && chunk.length < this.#chunkSize)
      throw new Error('Only the last chunk may be short');

    const sodium = this.#sodium;
    const encrypted = sodium.crypto_secretstream_xchacha20poly1305_push(
      this.#stream,
      chunk,
      null,
      isLast
        ? sodium.crypto_secretstream_xchacha20poly1305_TAG_FINAL
        : sodium.crypto_secretstream_xchacha20poly1305_TAG_MESSAGE,
    );
    sodium.crypto_generichash_update(this.#hash, encrypted);
    this.#encryptedSize += encrypted.length;
    this.#plainSize += chunk.length;
    this.#isFinished = isLast;
    return encrypted;
  }

  finish(): EncryptedAttachment {
    if (!this.#isFinished) throw new Error('Last chunk was never pushed');
    return {
      key: this.#key,
      header: this.#header,
      chunkSize: this.#chunkSize,
      hash: finalHash(this.#sodium, this.#hash),
      encryptedSize: this.#encryptedSize,
      plainSize: this.#plainSize,
    };
  }
}

/** Decrypts a file from another device. Don't trust its output before `finish` has succeeded. */
export class AttachmentDecryptor {
  readonly cipherChunkSize: number;
  readonly #sodium: Sodium;
  readonly #expectedHash: string;
  readonly #stream: unknown;
  readonly #hash: unknown;
  #sawLast = false;
  #hasFailed = false;

  constructor(sodium: Sodium, { key, header, chunkSize, hash }: AttachmentKeys) {
    if (!isValidChunkSize(chunkSize))
      throw new DecryptionError('Unsupported attachment chunk size');
    if (!isB64Key(sodium, key, KEY_LEN) || !isB64Key(sodium, header, HEADER_LEN))
      throw new DecryptionError('Malformed attachment key');
    const secretKey = sodium.from_base64(key);
    this.#sodium = sodium;
    this.cipherChunkSize = chunkSize + STREAM_ABYTES;
    this.#expectedHash = hash.toLowerCase();
    this.#stream = sodium.crypto_secretstream_xchacha20poly1305_init_pull(
      sodium.from_base64(header),
      secretKey,
    );
    this.#hash = sodium.crypto_generichash_init(null, HASH_LEN);
    wipe(secretKey);
  }

  pull(chunk: Uint8Array): Uint8Array {
    const sodium = this.#sodium;
    this.#stopIfFailed();
    if (this.#sawLast) this.#fail('Unexpected data after the end of the attachment');
    if (chunk.length < STREAM_ABYTES || chunk.length > this.cipherChunkSize)
      this.#fail('Attachment chunk has an invalid size');

    sodium.crypto_generichash_update(this.#hash, chunk);
    const opened = sodium.crypto_secretstream_xchacha20poly1305_pull(this.#stream, chunk, null);
    if (!opened) this.#fail('Media decryption failed (tampered, reordered or corrupt)');
    if (opened.tag === sodium.crypto_secretstream_xchacha20poly1305_TAG_FINAL) this.#sawLast = true;
    else if (opened.tag !== sodium.crypto_secretstream_xchacha20poly1305_TAG_MESSAGE)
      this.#fail('Unsupported attachment chunk tag');
    else if (chunk.length < this.cipherChunkSize) this.#fail('Attachment was truncated');
    return opened.message;
  }

  finish(): void {
    this.#stopIfFailed();
    if (!this.#sawLast) this.#fail('Attachment was truncated');
    const hash = finalHash(this.#sodium, this.#hash);
    if (this.#expectedHash && hash !== this.#expectedHash)
      this.#fail('Media integrity check failed');
  }

  #stopIfFailed(): void {
    if (this.#hasFailed) throw new DecryptionError('Media decryption failed');
  }

  #fail(reason: string): never {
    this.#hasFailed = true;
    throw new DecryptionError(reason);
  }
}

const finalHash = (sodium: Sodium, hash: unknown) =>
  sodium.to_hex(sodium.crypto_generichash_final(hash, HASH_LEN));

const chunksPerPiece = (chunkSize: number) => Math.max(1, Math.floor(PIECE_SIZE / chunkSize));

/** Returns one empty chunk for an empty piece. */
function cut(piece: Uint8Array, size: number): Uint8Array[] {
  const chunks = [piece.subarray(0, size)];
  for (let at = size; at < piece.length; at += size) chunks.push(piece.subarray(at, at + size));
  return chunks;
}
