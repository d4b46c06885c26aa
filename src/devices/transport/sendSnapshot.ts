/*
 * Encrypts a snapshot chunk by chunk, uploads the chunks in order and then reports their number to
 * the backend. The receiver may download in the meantime, but it starts decrypting only once it
 * knows the total and has that many chunks.
 */
import { callProcedure } from '@/core/backend';
import { wipe } from '@/core/crypto/bytes';
import { getSodium } from '@/platform/crypto/sodium';
import { insistFor10Minutes } from './insist';
import {
  countChunks,
  deriveTransferKey,
  type EphemeralKeyPair,
  encryptChunk,
  TRANSFER_CHUNK_BYTES,
} from './transferCrypto';
import { stopIfCancelled, type TransferWatch } from './transferProgress';
import { insertChunk } from './transferRepository';

export interface Sending extends TransferWatch {
  requestId: string;
  secret: string;
  receiverPublicKey: string;
  senderKeyPair: EphemeralKeyPair;
}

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
  // The public keys keep their roles on both devices. Only the last two fields are swapped on the
  // receiver, which so derives the same key.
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
      // A view without a copy. `subarray` stops at the end of the data, so 200,000 bytes give
      // chunks of 196,608 and 3,392.
      const bytes = snapshot.subarray(
        index * TRANSFER_CHUNK_BYTES,
        (index + 1) * TRANSFER_CHUNK_BYTES,
      );
      // Encrypted outside the retried function, so each attempt uploads the identical text.
      const text = encryptChunk(sodium, key, { transferId, index, count }, bytes);
      await insistFor10Minutes(() => insertChunk(transferId, index, text), cancel);
    }
  } finally {
    wipe(key);
  }
  // Comes after the loop, so a failed or cancelled upload never announces a total.
  await insistFor10Minutes(
    () => callProcedure('finish_transfer_upload', { p_id: transferId, p_total_chunks: count }),
    cancel,
  );
}
