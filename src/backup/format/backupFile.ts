/*
 * Writes a backup as one binary file and reads it back. encryptBackup stores a plain JSON header,
 * then the plaintext as a chain of encrypted records under the backup key. Reading goes the other
 * way: parseBackup checks the layout, decryptBackup compares the account and has the key unwrapped
 * from a slot, and decryptBackupBody opens the records in order. Header values are used before
 * they are authenticated, so they are checked for type and range first.
 */
import { fromUtf8, readU32, u32, utf8, wipe } from '@/core/crypto/bytes';
import { joinPaced, pacer } from '@/core/pacer';
import type { Sodium } from '@/platform/crypto/sodium';
import { BackupError, damaged } from './backupError';
import {
  type BackupSecret,
  type BackupSlot,
  isWithin,
  parseSlot,
  unlockBackupKey,
} from './keySlots';

/*
 * "HALUBAK1" | length | header as JSON | header of the secret stream | length, record | …
 *
 * The first record authenticates the header, and the last record is marked as the last one.
 */

export const BACKUP_FORMAT_VERSION = 1;
/**
 * Applies to new files only. The reader takes the size from the header, so files with another size
 * up to MAX_CHUNK_BYTES still open.
 */
export const BACKUP_CHUNK_BYTES = 65536;

export interface BackupHeader {
  v: typeof BACKUP_FORMAT_VERSION;
  userId: string;
  createdAt: string;
  /**
   * The most plaintext one record may hold. The last record can be shorter.
   */
  chunkBytes: number;
  slots: BackupSlot[];
}

interface BackupFile {
  header: BackupHeader;
  /**
   * The bytes as stored, because the first record authenticates exactly these. Serializing the
   * parsed header again could give other bytes, as unknown fields and slots are dropped.
   */
  headerBytes: Uint8Array;
  body: Uint8Array;
}

interface BackupContent extends Pick<BackupHeader, 'userId' | 'createdAt' | 'slots'> {
  backupKey: Uint8Array;
  plaintext: Uint8Array;
}

const MAGIC = utf8('HALUBAK1');
const LENGTH_BYTES = 4;
const HEADER_START = MAGIC.length + LENGTH_BYTES;
/**
 * Applied on writing as well as reading, so that no file is written whose header the reader would
 * refuse for its size.
 */
const MAX_HEADER_BYTES = 65536;
const MAX_CHUNK_BYTES = 4 * 2 ** 20;
const MAX_SLOTS = 4;

export async function encryptBackup(
  sodium: Sodium,
  { backupKey, userId, createdAt, slots, plaintext }: BackupContent,
): Promise<Uint8Array> {
  if (slots.length === 0)
    throw new BackupError('A backup needs a passphrase or a recovery key.', 'input');
  const chunkBytes = BACKUP_CHUNK_BYTES;
  const header: BackupHeader = { v: BACKUP_FORMAT_VERSION, userId, createdAt, chunkBytes, slots };
  const headerBytes = utf8(JSON.stringify(header));
  if (headerBytes.length > MAX_HEADER_BYTES)
    throw new BackupError('Backup header too large', 'input');

  const stream = sodium.crypto_secretstream_xchacha20poly1305_init_push(backupKey);
  const pieces = [MAGIC, u32(headerBytes.length), headerBytes, stream.header];
  const pace = pacer();
  // With 65537 bytes, the record at 0 is an ordinary one and the record at 65536 holds 1 byte and
  // is final. Empty plaintext still gets one record, since "at === 0" lets the first round run.
  for (let at = 0; at === 0 || at < plaintext.length; at += chunkBytes) {
    const record = sodium.crypto_secretstream_xchacha20poly1305_push(
      stream.state,
      plaintext.subarray(at, at + chunkBytes),
      at === 0 ? headerBytes : null,
      at + chunkBytes >= plaintext.length
        ? sodium.crypto_secretstream_xchacha20poly1305_TAG_FINAL
        : sodium.crypto_secretstream_xchacha20poly1305_TAG_MESSAGE,
    );
    pieces.push(u32(record.length), record);
    await pace();
  }
  return joinPaced(pieces);
}

/** Reads the header without a secret. Nothing is authenticated yet. */
export function parseBackup(bytes: Uint8Array): BackupFile {
  // The length test also ensures that the four bytes read next exist.
  if (bytes.length < HEADER_START || MAGIC.some((byte, at) => byte !== bytes[at]))
    throw new BackupError('This is not a Halu backup.', 'format');
  const length = readU32(bytes, MAGIC.length);
  const end = HEADER_START + length;
  if (!isWithin(length, 2, MAX_HEADER_BYTES) || end > bytes.length) throw damaged();
  const headerBytes = bytes.subarray(HEADER_START, end);
  return { header: parseHeader(headerBytes), headerBytes, body: bytes.subarray(end) };
}

/** The caller must wipe the key and the plaintext. */
export async function decryptBackup(
  sodium: Sodium,
  bytes: Uint8Array,
  secret: BackupSecret,
  expectedUserId: string,
): Promise<{ header: BackupHeader; plaintext: Uint8Array; backupKey: Uint8Array }> {
  const file = parseBackup(bytes);
  const { header } = file;
  // Compared before the slow key derivation. The id is not authenticated yet, but an altered one
  // fails in unlockBackupKey, because the slots are bound to it.
  if (header.userId !== expectedUserId)
    throw new BackupError('This backup belongs to a different account.', 'account');
  const backupKey = await unlockBackupKey(sodium, header, secret);
  try {
    return { header, backupKey, plaintext: await decryptBackupBody(sodium, file, backupKey) };
  } catch (error) {
    // Only a failure wipes the key here. On success it is handed to the caller, so this cannot be
    // a "finally".
    wipe(backupKey);
    throw error;
  }
}

function parseHeader(bytes: Uint8Array): BackupHeader {
  // Object() turns null into an empty object, so that JSON such as "null" ends in a BackupError
  // instead of a TypeError.
  const { v, userId, createdAt, chunkBytes, slots: entries } = Object(parseJson(bytes));
  if (v !== BACKUP_FORMAT_VERSION)
    throw new BackupError('This backup was made by a newer version of Halu.', 'format');
  if (typeof userId !== 'string' || typeof createdAt !== 'string' || !Array.isArray(entries))
    throw damaged();
  // Invalid slots are dropped rather than refused, so another slot can still open the file. The
  // count below is taken after that, and one slot must remain.
  const slots = entries.flatMap((entry) => parseSlot(entry) ?? []);
  if (!isWithin(chunkBytes, 1, MAX_CHUNK_BYTES) || !isWithin(slots.length, 1, MAX_SLOTS))
    throw damaged();
  return { v, userId, createdAt, chunkBytes, slots };
}

function parseJson(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(fromUtf8(bytes));
  } catch {
    throw damaged();
  }
}

async function decryptBackupBody(
  sodium: Sodium,
  { header, headerBytes, body }: BackupFile,
  backupKey: Uint8Array,
): Promise<Uint8Array> {
  const overhead = sodium.crypto_secretstream_xchacha20poly1305_ABYTES;
  let at = sodium.crypto_secretstream_xchacha20poly1305_HEADERBYTES;
  if (body.length < at) throw truncated();
  const state = sodium.crypto_secretstream_xchacha20poly1305_init_pull(
    body.subarray(0, at),
    backupKey,
  );
  const chunks: Uint8Array[] = [];
  const pace = pacer();
  try {
    // Only a record marked as final ends the loop normally. A file cut exactly between two records
    // therefore runs out of bytes and is reported as truncated.
    for (let isFinal = false; !isFinal; ) {
      if (at + LENGTH_BYTES > body.length) throw truncated();
      const length = readU32(body, at);
      const start = at + LENGTH_BYTES;
      at = start + length;
      // With chunks of 65536 bytes and an overhead of 17, a length from 17 to 65553 is accepted.
      // The check comes before decryption, so a false length cannot reach past the body.
      if (!isWithin(length, overhead, header.chunkBytes + overhead) || at > body.length)
        throw damaged();
      // Must mirror encryptBackup, which passes the header with the first record alone.
      const data = chunks.length === 0 ? headerBytes : null;
      const opened = sodium.crypto_secretstream_xchacha20poly1305_pull(
        state,
        body.subarray(start, at),
        data,
      );
      if (!opened) throw new BackupError('The backup was modified or is damaged.', 'corrupt');
      chunks.push(opened.message);
      isFinal = opened.tag === sodium.crypto_secretstream_xchacha20poly1305_TAG_FINAL;
      await pace();
    }
    if (at < body.length)
      throw new BackupError('The backup file has unexpected trailing data.', 'corrupt');
    // The await matters: without it, "finally" would wipe the chunks while they are still being
    // joined.
    return await joinPaced(chunks);
  } finally {
    wipe(...chunks);
  }
}

const truncated = () => new BackupError('The backup file is truncated.', 'corrupt');
