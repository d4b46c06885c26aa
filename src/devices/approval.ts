/*
 * Approves the request of another device and then sends it a snapshot of this one. Both exported
 * functions run through `approveAndSend`, and differ in the call that approves and in the kind of
 * snapshot. The order is fixed: make a key pair, approve with its public key, build the snapshot,
 * send it. If a step after the key pair fails, the caller gets the error while the request is
 * cancelled in the background.
 */
import { isSignedIn, requireSession, type SessionSnapshot } from '@/core/auth/session';
import { callProcedure } from '@/core/backend';
import { wipe } from '@/core/crypto/bytes';
import { getSodium } from '@/platform/crypto/sodium';
import type { ScannedCode } from './handOff';
import { deviceLinkApi } from './link/deviceLinkApi';
import { type BuiltSnapshot, buildSnapshot } from './snapshot/buildSnapshot';
import type { TransferSnapshot } from './snapshot/snapshotFormat';
import { insist } from './transport/insist';
import { sendSnapshot } from './transport/sendSnapshot';
import { generateEphemeralKeyPair } from './transport/transferCrypto';
import { pause, type TransferWatch } from './transport/transferProgress';
import { cancelTransfer, readRequest } from './transport/transferRepository';

export type Sent = Pick<BuiltSnapshot, 'leftOut'>;

const GIVE_UP_AGAIN_MS = 5000;

/**
 * Signs in the device that shows the code, and sends it the history. Progress starts after the
 * approval.
 */
export function approveLinkAndSendHistory(
  link: ScannedCode<'link'>,
  watch: TransferWatch = {},
): Promise<Sent> {
  const { linkId, publicKey } = link;
  return approveAndSend(linkId, link, 'history', watch, (deviceId, senderPublicKey) =>
    deviceLinkApi.approve({ linkId, publicKey, deviceId, senderPublicKey }),
  );
}

/**
 * Works like the approval of a link, but sends a 'full' snapshot and approves through a database
 * procedure.
 */
export function approveTransferAndSend(
  transfer: ScannedCode<'transfer'>,
  watch: TransferWatch = {},
): Promise<Sent> {
  const { transferId, publicKey } = transfer;
  return approveAndSend(transferId, transfer, 'full', watch, (deviceId, senderPublicKey) =>
    callProcedure('approve_transfer_request', {
      p_id: transferId,
      p_ephemeral_public_key: publicKey,
      p_device_id: deviceId,
      p_sender_public_key: senderPublicKey,
    }),
  );
}

async function approveAndSend(
  requestId: string,
  { secret, publicKey: receiverPublicKey }: ScannedCode,
  kind: TransferSnapshot['kind'],
  watch: TransferWatch,
  approve: (deviceId: string, senderPublicKey: string) => Promise<unknown>,
): Promise<Sent> {
  // This and the key pair stay outside the `try`, because a failure here comes before any
  // approval, so there is nothing to cancel.
  const session = requireSession();
  const senderKeyPair = generateEphemeralKeyPair(await getSodium());
  try {
    // The approval names the sender's public key. `giveUp` later compares it to recognize its own
    // approval.
    await insist(() => approve(session.deviceId, senderKeyPair.publicKey));
    const preparing = (done: number) => watch.onProgress?.({ phase: 'preparing', done, total: 1 });
    // Reports 0 of 1 before the work begins, which tells the watcher that the approval went
    // through.
    preparing(0);
    const { bytes, leftOut } = await buildSnapshot(session, kind, preparing);
    const sending = { ...watch, requestId, secret, receiverPublicKey, senderKeyPair };
    // The bytes are wiped after a success and after a failure, so they must not be used below this
    // line.
    await sendSnapshot(sending, bytes).finally(() => wipe(bytes));
    return { leftOut };
  } catch (error) {
    // Not awaited, because the retries could hold back the error for as long as there is no
    // connection.
    void giveUp(session, requestId, senderKeyPair.publicKey);
    throw error;
  }
}

/**
 * Cancels the request, because the other device would otherwise wait for an hour. Retries until
 * there is a connection.
 */
async function giveUp({ userId }: SessionSnapshot, requestId: string, publicKey: string) {
  // Checked before each attempt, so the retries end once this user has signed out.
  while (isSignedIn(userId))
    try {
      const request = await readRequest(requestId);
      // The code may still be unused, or may have been approved again.
      if (request?.senderPublicKey === publicKey) await cancelTransfer(requestId);
      // Also reached if the request is gone or carries another key. Only a thrown error leads to
      // the pause and another attempt.
      return;
    } catch {
      await pause(GIVE_UP_AGAIN_MS);
    }
}
