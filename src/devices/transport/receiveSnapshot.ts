import type { SessionSnapshot } from '@/core/auth/session';
import { supabase } from '@/core/backend';
import { wipe } from '@/core/crypto/bytes';
import { joinPaced, pacer } from '@/core/pacer';
import { getSodium } from '@/platform/crypto/sodium';
import { importSnapshot } from '../snapshot/importSnapshot';
import { decodeSnapshot } from '../snapshot/snapshotFormat';
import { insistFor10Minutes } from './insist';
import { decryptChunk, deriveTransferKey, type EphemeralKeyPair } from './transferCrypto';
import { pause, stopIfCancelled, type TransferWatch } from './transferProgress';
import {
  CANCELLED_THERE,
  readChunks,
  readRequest,
  type TransferRequest,
} from './transferRepository';

interface Receipt extends TransferWatch {
  requestId: string;
  secret: string;
  keyPair: EphemeralKeyPair;
  /** The chunks by their index. Whoever passes them again after a failure gets only the others. */
  received?: Map<number, string>;
  /** Retries for ten minutes before it fails. For a screen without "Retry". */
  isPatient?: boolean;
}

interface Download {
  senderPublicKey: string;
  count: number;
  received: Map<number, string>;
}

const POLL_MS = 1500;

/** Waits for the history, and imports it. Gives the number of rows. */
export async function receiveSnapshot(session: SessionSnapshot, receipt: Receipt): Promise<number> {
  const { requestId, cancel, onProgress } = receipt;
  const downloaded = await download(receipt);
  const importing = (done: number) => onProgress?.({ phase: 'importing', done, total: 1 });
  importing(0);
  const bytes = await decrypt(receipt, downloaded);
  const snapshot = await decodeSnapshot(bytes, session.userId).finally(() => wipe(bytes));
  stopIfCancelled(cancel);
  const rows = await importSnapshot(session, snapshot, importing);
  // Without it, the chunks go within the hour.
  await supabase.rpc('complete_transfer', { p_id: requestId });
  return rows;
}

/** Begins while the other device still uploads. */
async function download(receipt: Receipt): Promise<Download> {
  const { requestId, cancel, onProgress, received = new Map<number, string>() } = receipt;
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
    if (senderPublicKey && total && isWhole()) return { senderPublicKey, count: total, received };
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
  { senderPublicKey, count, received }: Download,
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
      const text = received.get(index);
      if (text === undefined) throw new Error('A part of the transfer is missing.');
      pieces.push(decryptChunk(sodium, key, { transferId, index, count }, text));
      await pace();
    }
    return await joinPaced(pieces);
  } finally {
    wipe(key, ...pieces);
  }
}
