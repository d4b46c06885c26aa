import { buildLinkQr } from '@/contacts/qr/qrTexts';
import { useAuthStore } from '@/core/auth/authStore';
import { requireSession } from '@/core/auth/session';
import { friendlyError, supabase } from '@/core/backend';
import { cutText } from '@/core/cutText';
import { toMillis } from '@/messages/format/times';
import { getSodium } from '@/platform/crypto/sodium';
import { deviceModel } from '@/platform/system/device';
import { expectHistory } from '../incomingStore';
import { forgetPendingTransfer, keepPendingTransfer } from '../transfer/pendingTransfer';
import { receiveSnapshot } from '../transport/receiveSnapshot';
import {
  claimKeyHash,
  deriveClaimKey,
  type EphemeralKeyPair,
  generateEphemeralKeyPair,
  generateQrSecret,
} from '../transport/transferCrypto';
import { pause, type TransferProgress, WAITING } from '../transport/transferProgress';
import { deviceLinkApi } from './deviceLinkApi';

export type DeviceLinkState =
  | { phase: 'creating' }
  | { phase: 'signing-in' }
  /** `expiresAt` is in milliseconds, by this device's clock. */
  | { phase: 'waiting'; qr: string; expiresAt: number }
  | { phase: 'history'; progress: TransferProgress }
  | { phase: 'done'; historyFailed: boolean }
  | { phase: 'error'; error: string };

/** Kept in memory only, until the device is signed in. */
interface Code {
  linkId: string;
  claimKey: string;
  secret: string;
  keyPair: EphemeralKeyPair;
}

const POLL_MS = 2000;
const MAX_RENEWALS = 5;
const MAX_LABEL = 64;

/**
 * The new device's side of a link. Shows codes until one is approved, signs in and receives the
 * history.
 */
export class NewDeviceLinkSession {
  readonly #onChange: (state: DeviceLinkState) => void;
  readonly #receipt = { cancelled: false };
  #isStopped = false;
  /** The code on the screen. */
  #shown: Code | null = null;
  #endExpecting?: () => void;

  constructor(onChange: (state: DeviceLinkState) => void) {
    this.#onChange = onChange;
  }

  /** Starts linking. Can be called again after an error, for a new code. Never throws. */
  async start(): Promise<void> {
    try {
      for (let renewals = 0; renewals <= MAX_RENEWALS && !this.#isStopped; renewals++) {
        const code = await this.#showCode();
        const tokenHash = await this.#waitForApproval(code);
        this.#shown = null;
        if (tokenHash && !this.#isStopped) return await this.#signIn(code, tokenHash);
      }
      throw new Error('The code expired. Tap "New code" to try again.');
    } catch (error) {
      this.#report({ phase: 'error', error: friendlyError(error) });
    }
  }

  /** Ends the transfer of the history. The person stays signed in. */
  skipHistory(): void {
    this.#report({ phase: 'done', historyFailed: true });
    this.#receipt.cancelled = true;
    void forgetPendingTransfer(requireSession().userId);
  }

  stop(): void {
    if (this.#isStopped) return;
    this.#isStopped = true;
    this.#receipt.cancelled = true;
    this.#endExpecting?.();
    if (!this.#shown) return;
    const { linkId, claimKey } = this.#shown;
    // Ignore errors, because the code also expires by itself.
    deviceLinkApi.cancel({ linkId, claimKey }).catch(() => {});
  }

  async #showCode(): Promise<Code> {
    this.#report({ phase: 'creating' });
    const sodium = await getSodium();
    const [keyPair, secret] = [generateEphemeralKeyPair(sodium), generateQrSecret(sodium)];
    const { publicKey } = keyPair;
    const claimKey = deriveClaimKey(sodium, secret);
    const { linkId, expiresAt, now } = await deviceLinkApi.create({
      secretHash: claimKeyHash(sodium, claimKey),
      publicKey,
      deviceLabel: cutText(deviceModel || 'New device', MAX_LABEL),
    });
    this.#shown = { linkId, claimKey, secret, keyPair };
    this.#report({
      phase: 'waiting',
      qr: buildLinkQr({ linkId, secret, publicKey }),
      expiresAt: Date.now() + toMillis(expiresAt) - toMillis(now),
    });
    return this.#shown;
  }

  /**
   * Returns null when the code has expired. The backend decides that, because a new phone's clock
   * may be wrong.
   */
  async #waitForApproval({ linkId, claimKey }: Code): Promise<string | null> {
    for (;;) {
      await pause(POLL_MS);
      if (this.#isStopped) return null;
      // Without a response, the next poll asks again.
      const answer = await deviceLinkApi.poll({ linkId, claimKey }).catch(() => null);
      if (answer && answer.status !== 'pending') return answer.tokenHash ?? null;
    }
  }

  async #signIn({ linkId: requestId, secret, keyPair }: Code, token_hash: string): Promise<void> {
    this.#report({ phase: 'signing-in' });
    this.#endExpecting ??= expectHistory();
    const { data, error } = await supabase.auth.verifyOtp({ token_hash, type: 'magiclink' });
    if (error) throw error;
    const userId = data.user?.id ?? '';
    // If the app ends, its next start resumes from here.
    await keepPendingTransfer(userId, { requestId, secret, keyPair, isLink: true });
    const result = await useAuthStore.getState().adoptCurrentSession();
    if (!result.success) throw new Error(result.error);

    const onProgress = (progress: TransferProgress) => this.#report({ phase: 'history', progress });
    onProgress(WAITING);
    const cancel = this.#receipt;
    try {
      const receipt = { requestId, secret, keyPair, cancel, onProgress, isPatient: true };
      await receiveSnapshot(requireSession(), receipt);
      await forgetPendingTransfer(userId);
      this.#report({ phase: 'done', historyFailed: false });
    } catch (error) {
      if (cancel.cancelled) return;
      await forgetPendingTransfer(userId);
      console.warn('[DeviceLink] history transfer failed:', (error as Error).message);
      this.#report({ phase: 'done', historyFailed: true });
    }
  }

  #report(state: DeviceLinkState): void {
    if (!this.#receipt.cancelled) this.#onChange(state);
  }
}
