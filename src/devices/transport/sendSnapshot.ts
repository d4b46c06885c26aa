import { callProcedure } from '@/core/backend';
import { wipe } from '@/core/crypto/bytes';
import { getSodium } from '@/platform/crypto/sodium';
import {
  countChunks,
  deriveTransferKey,
  type EphemeralKeyPair,
  encryptChunk,
  TRANSFER_CHUNK_BYTES,
} from './transferCrypto';
import { pause, stopIfCancelled, type TransferWatch } from './transferProgress';
import { CANCELLED_THERE, insertChunk } from './transferRepository';

export interface Sending extends TransferWatch {
  requestId: string;
  secret: string;
  receiverPublicKey: string;
  senderKeyPair: EphemeralKeyPair;
}

const RETRY_PAUSES_MS = [500, 1000, 2000, 4000];
const NOT_PERMITTED = '42501';
/** Nothing was found that could be approved. For a link it is the status 404. */
const NO_SUCH_CODE = 'P0002';

export async function sendSnapshot(sending: Sending, snapshot: Uint8Array): Promise<void> {
  const {
    requestId: transferId,
    secret,
    receiverPublicKey,
    senderKeyPair,
    cancel,
    onProgress,
  } = sending;
  const count = countChunks(snapshot.length);
  const sodium = await getSodium();
  const key = deriveTransferKey(sodium, {
    transferId,
    secret,
    receiverPublicKey,
    senderPublicKey: senderKeyPair.publicKey,
    mySecretKey: senderKeyPair.secretKey,
    theirPublicKey: receiverPublicKey,
  });
  try {
    for (let index = 0; index < count; index++) {
      stopIfCancelled(cancel);
      onProgress?.({ phase: 'uploading', done: index, total: count });
      const bytes = snapshot.subarray(
        index * TRANSFER_CHUNK_BYTES,
        (index + 1) * TRANSFER_CHUNK_BYTES,
      );
      const text = encryptChunk(sodium, key, { transferId, index, count }, bytes);
      await insist(() => insertChunk(transferId, index, text));
    }
  } finally {
    wipe(key);
  }
  await insist(() =>
    callProcedure('finish_transfer_upload', { p_id: transferId, p_total_chunks: count }),
  );
}

/** For what can be asked twice: an answer that is lost costs nothing. */
export async function insist(request: () => Promise<unknown>): Promise<void> {
  for (let attempt = 0; ; attempt++)
    try {
      await request();
      return;
    } catch (error) {
      const { code, status } = Object(error);
      if (code === NOT_PERMITTED) throw new Error(CANCELLED_THERE, { cause: error });
      const wait = RETRY_PAUSES_MS[attempt];
      if (!wait || code === NO_SUCH_CODE || status === 404) throw error;
      await pause(wait);
    }
}
