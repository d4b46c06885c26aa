/*
 * Measures what attachment encryption costs in time and memory. The timed part converts a file of
 * 100 pieces there and back, once with plain file access and the bare libsodium calls as the
 * baseline, and once through encryptStream and decryptStream. Memory comes from a separate pass
 * that runs first and samples the usage at each write. Both parts share the same two cache files,
 * and each second conversion reads what the first one has written.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { getSodium, type Sodium } from '@/platform/crypto/sodium';
import {
  cacheFolder,
  type LocalFile,
  type PieceReader,
  type PieceWriter,
} from '@/platform/storage/files';
import { type BenchRow, compare } from '../../test/bench';
import { DEFAULT_CHUNK_SIZE, decryptStream, encryptStream } from './attachmentFormat';

const PIECES = 100;
/**
 * Eight chunks of 65,536 bytes make 524,288 bytes, the piece size that encryptStream arrives at
 * too, so both sides read and write equally often. With 100 pieces, the file has 52,428,800 bytes.
 */
const CHUNKS_PER_PIECE = 8;

export async function bench(): Promise<BenchRow[]> {
  const sodium = await getSodium();
  const [plain, encrypted] = [cacheFolder.file('plain'), cacheFolder.file('encrypted')];
  await plain.write(new Uint8Array(PIECES * CHUNKS_PER_PIECE * DEFAULT_CHUNK_SIZE).fill(7));
  const memory = await memoryFor(sodium, plain, encrypted);
  return [
    await compare(
      'encrypt and decrypt a file of 50 MB',
      1.2,
      async () => {
        // Each run needs a new stream, because its states advance with every chunk and can't be
        // rewound.
        const { push, pull } = bareStream(sodium);
        await convert(plain, encrypted, (reader, writer) => bareCopy(reader, writer, push));
        await convert(encrypted, plain, (reader, writer) => bareCopy(reader, writer, pull));
      },
      async () => {
        const keys = await convert(plain, encrypted, (reader, writer) =>
          encryptStream(sodium, reader, writer),
        );
        await convert(encrypted, plain, (reader, writer) =>
          decryptStream(sodium, reader, writer, keys),
        );
      },
    ),
    { what: 'megabytes of memory that it holds at most', count: memory / 1e6, aim: 5 },
  ];
}

/** The highest additional memory use in bytes, measured at each piece that is written. */
async function memoryFor(sodium: Sodium, plain: LocalFile, encrypted: LocalFile): Promise<number> {
  // The flag only affects contexts that are created after it is set, so gc is taken from a new
  // context and not from the current global object.
  setFlagsFromString('--expose-gc');
  const collectGarbage: () => void = runInNewContext('gc');
  const inUse = () => {
    // Twice, because buffers are only freed after their owners.
    collectGarbage();
    collectGarbage();
    // The contents of array buffers lie outside the V8 heap and count as external. The heap alone
    // would miss the file pieces.
    const { heapUsed, external } = process.memoryUsage();
    return heapUsed + external;
  };
  const before = inUse();
  let most = 0;
  const watched = (writer: PieceWriter): PieceWriter => ({
    write(bytes) {
      // Measured before the bytes are passed on, so that they are still held and counted.
      most = Math.max(most, inUse() - before);
      return writer.write(bytes);
    },
    close: () => writer.close(),
  });
  const keys = await convert(plain, encrypted, (reader, writer) =>
    encryptStream(sodium, reader, watched(writer)),
  );
  await convert(encrypted, plain, (reader, writer) =>
    decryptStream(sodium, reader, watched(writer), keys),
  );
  return most;
}

async function convert<T>(
  from: LocalFile,
  to: LocalFile,
  work: (reader: PieceReader, writer: PieceWriter) => Promise<T>,
): Promise<T> {
  return work(await from.openReader(), await to.openWriter());
}

/** Reads and writes as many bytes as the app does, and gives libsodium as much work. */
async function bareCopy(reader: PieceReader, writer: PieceWriter, work: () => void) {
  for (let i = 0; i < PIECES; i++) {
    const piece = await reader.read(CHUNKS_PER_PIECE * DEFAULT_CHUNK_SIZE);
    for (let chunk = 0; chunk < CHUNKS_PER_PIECE; chunk++) work();
    // The piece is written as it was read, so here the encrypted file is as large as the plain
    // one, without the 17 bytes per chunk.
    await writer.write(piece);
  }
}

/** Only the libsodium calls that each chunk needs, with everything prepared. */
function bareStream(sodium: Sodium) {
  const chunk = new Uint8Array(DEFAULT_CHUNK_SIZE);
  const key = sodium.crypto_secretstream_xchacha20poly1305_keygen();
  const { state, header } = sodium.crypto_secretstream_xchacha20poly1305_init_push(key);
  const reading = sodium.crypto_secretstream_xchacha20poly1305_init_pull(header, key);
  const hash = sodium.crypto_generichash_init(null, 32);
  // Kept for pull, because the stream opens chunks only in the order in which they were sealed.
  const sealed: Uint8Array[] = [];
  return {
    push() {
      const box = sodium.crypto_secretstream_xchacha20poly1305_push(state, chunk, null, 0);
      sodium.crypto_generichash_update(hash, box);
      sealed.push(box);
    },
    pull() {
      const box = sealed.shift() ?? chunk;
      sodium.crypto_generichash_update(hash, box);
      sodium.crypto_secretstream_xchacha20poly1305_pull(reading, box, null);
    },
  };
}
