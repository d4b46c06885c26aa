import type { SessionSnapshot } from '@/core/auth/session';
import { supabase } from '@/core/backend';
import { wipe } from '@/core/crypto/bytes';
import { joinPaced, pacer } from '@/core/pacer';
import { getSodium } from '@/platform/crypto/sodium';
import { importSnapshot } from '../snapshot/importSnapshot';
import { decodeSnapshot, type TransferSnapshot } from '../snapshot/snapshotFormat';
import { insistFor10Minutes } from './insist';
import { decryptChunk, deriveTransferKey, type EphemeralKeyPair } from './transferCrypto';
import { pause, stopIfCancelled, type TransferWatch } from './transferProgress';
import {
  CANCELLED_THERE,
  readChunks,
  readRequest,
  type TransferRequest,
} from './transferRepository';

/** The part of a history that this device has received. */
export interface ReceivedHistory {
  /** The encrypted chunks, by index. */
  chunks: Map<number, string>;
  /** Set once all chunks are decrypted. */
  snapshot?: TransferSnapshot;
}

interface Receipt extends TransferWatch {
  requestId: string;
  secret: string;
  keyPair: EphemeralKeyPair;
  /** Pass the same object again after a failure to continue from there. */
  received?: ReceivedHistory;
  /** Retries for ten minutes before it fails. Meant for screens without a "Retry" button. */
  isPatient?: boolean;
}

interface Download {
  senderPublicKey: string;
  count: number;
}

const POLL_MS = 1500;

/** Waits for the history and imports it. Returns the number of rows. */
export async function receiveSnapshot(session: SessionSnapshot, receipt: Receipt): Promise<number> {
  const { requestId, cancel, onProgress } = receipt;
  const received: ReceivedHistory = receipt.received ?? { chunks: new Map() };
  const importing = (done: number) => onProgress?.({ phase: 'importing', done, total: 1 });
  received.snapshot ??= await readSnapshot(session, receipt, received.chunks, importing);
  stopIfCancelled(cancel);
  const rows = await importSnapshot(session, received.snapshot, importing);
  // If this fails, the chunks are deleted within the hour.
  await supabase.rpc('complete_transfer', { p_id: requestId });
  return rows;
}

/** A separate function, so that the bytes are released before the rows are stored. */
async function readSnapshot(
  { userId }: SessionSnapshot,
  receipt: Receipt,
  chunks: ReceivedHistory['chunks'],
  importing: (done: number) => void,
): Promise<TransferSnapshot> {
  const downloaded = await download(receipt, chunks);
  importing(0);
  const bytes = await decrypt(receipt, downloaded, chunks);
  return decodeSnapshot(bytes, userId).finally(() => wipe(bytes));
}

/** Starts while the other device is still uploading. */
async function download(receipt: Receipt, received: ReceivedHistory['chunks']): Promise<Download> {
  const { requestId, cancel, onProgress } = receipt;
  const ask = <Answer>(request: () => Promise<Answer>) =>
    receipt.isPatient ? insistFor10Minutes(request, cancel) : request();
  for (;;) {
    stopIfCancelled(cancel);
    const { senderPublicKey, totalChunks: total } = checkIsOpen(
      await ask(() => readRequest(requestId)),
    );
    const isWhole = () => total !== null && received.size >= total;
    const before = received.size;
    const chunks =
      senderPublicKey && !isWhole() ? await ask(() => readChunks(requestId, before)) : [];
    for (const { idx, ciphertext } of chunks) received.set(idx, ciphertext);
    onProgress?.({
      phase: senderPublicKey ? 'downloading' : 'waiting',
      done: received.size,
      total,
    });
    if (senderPublicKey && total && isWhole()) return { senderPublicKey, count: total };
    if (received.size === before) await pause(POLL_MS);
  }
}

function checkIsOpen(request: TransferRequest | null): TransferRequest {
  if (!request) throw new Error('This transfer has expired. Start again from the other device.');
  if (request.status === 'cancelled') throw new Error(CANCELLED_THERE);
  if (request.status === 'completed') throw new Error('This transfer was already completed.');
  if (request.hasExpired) throw new Error('This transfer has expired.');
  return request;
}

async function decrypt(
  { requestId: transferId, secret, keyPair }: Receipt,
  { senderPublicKey, count }: Download,
  chunks: ReceivedHistory['chunks'],
): Promise<Uint8Array> {
  const sodium = await getSodium();
  const key = deriveTransferKey(sodium, {
    transferId,
    secret,
    receiverPublicKey: keyPair.publicKey,
    senderPublicKey,
    mySecretKey: keyPair.secretKey,
    theirPublicKey: senderPublicKey,
  });
  const pieces: Uint8Array[] = [];
  const pace = pacer();
  try {
    for (let index = 0; index < count; index++) {
      const text = chunks.get(index);
      if (text === undefined) throw new Error('A part of the transfer is missing.');
      pieces.push(decryptChunk(sodium, key, { transferId, index, count }, text));
      chunks.delete(index);
      await pace();
    }
    return await joinPaced(pieces);
  } finally {
    wipe(key, ...pieces);
    // A retry requests the chunks after those that it has, so it needs all or none.
    chunks.clear();
  }
}
