import { buildTransferQr } from '@/contacts/qr/qrTexts';
import { requireSession } from '@/core/auth/session';
import { callProcedure } from '@/core/backend';
import { getSodium } from '@/platform/crypto/sodium';
import { type ReceivedHistory, receiveSnapshot } from '../transport/receiveSnapshot';
import { generateEphemeralKeyPair, generateQrSecret } from '../transport/transferCrypto';
import type { CancelFlag, TransferWatch } from '../transport/transferProgress';
import { cancelTransfer, readRequest } from '../transport/transferRepository';
import {
  forgetPendingTransfer,
  keepPendingTransfer,
  type PendingTransfer,
  readPendingTransfer,
} from './pendingTransfer';

/** The new phone's side of a transfer. After a failure, `prepare` and `receive` resume it. */
export class TransferReceiver {
  readonly #cancel: CancelFlag = { cancelled: false };
  readonly #session = requireSession();
  readonly #userId = this.#session.userId;
  #received: ReceivedHistory = { chunks: new Map() };
  #pending: PendingTransfer | null = null;

  /** `resumed` is true when the old phone has already approved the transfer. */
  async prepare(): Promise<{ qr: string; resumed: boolean }> {
    const stored = await readPendingTransfer(this.#userId);
    // Throws without a connection, so that the pending transfer is not replaced.
    const request = stored && (await readRequest(stored.requestId));
    const status = request && !request.hasExpired ? request.status : null;
    const goesOn = stored && (status === 'pending' || status === 'approved');
    this.#pending = goesOn ? stored : await this.#create();
    const { requestId: transferId, secret, keyPair } = this.#pending;
    const qr = buildTransferQr({ transferId, secret, publicKey: keyPair.publicKey });
    return { qr, resumed: status === 'approved' };
  }

  /** Returns the number of rows. */
  async receive(onProgress?: TransferWatch['onProgress']): Promise<number> {
    if (!this.#pending) throw new Error('No transfer in progress');
    const receipt = {
      ...this.#pending,
      cancel: this.#cancel,
      received: this.#received,
      onProgress,
    };
    const rows = await receiveSnapshot(this.#session, receipt);
    await this.#forget();
    return rows;
  }

  get isStopped(): boolean {
    return this.#cancel.cancelled;
  }

  /** Stops receiving. The transfer stays pending. */
  stop(): void {
    this.#cancel.cancelled = true;
  }

  /** Ends the transfer. The next receiver starts with a new code. */
  async abort(): Promise<void> {
    this.stop();
    const pending = this.#pending ?? (await readPendingTransfer(this.#userId));
    await this.#forget();
    // Ignore errors, because the transfer also expires by itself.
    if (pending) await cancelTransfer(pending.requestId).catch(() => {});
  }

  async #create(): Promise<PendingTransfer> {
    const sodium = await getSodium();
    const [keyPair, secret] = [generateEphemeralKeyPair(sodium), generateQrSecret(sodium)];
    const requestId = await callProcedure('create_transfer_request', {
      p_ephemeral_public_key: keyPair.publicKey,
    });
    const pending = { requestId, secret, keyPair };
    await keepPendingTransfer(this.#userId, pending);
    this.#received = { chunks: new Map() };
    return pending;
  }

  async #forget(): Promise<void> {
    this.#pending = null;
    this.#received = { chunks: new Map() };
    await forgetPendingTransfer(this.#userId);
  }
}
