import { secureStorage } from '@/platform/storage/secureStorage';
import type { EphemeralKeyPair } from '../transport/transferCrypto';

/** History that is to come, one for each account. Kept, so that it outlives the app. */
export interface PendingTransfer {
  requestId: string;
  secret: string;
  keyPair: EphemeralKeyPair;
  /** The device was linked for it, and nobody has to ask for it again. */
  isLink?: boolean;
}

export const keepPendingTransfer = (userId: string, pending: PendingTransfer): Promise<void> =>
  secureStorage.set(keyOf(userId), JSON.stringify(pending));

export async function readPendingTransfer(userId: string): Promise<PendingTransfer | null> {
  try {
    return JSON.parse((await secureStorage.get(keyOf(userId))) ?? 'null');
  } catch {
    // A new one takes its place.
    return null;
  }
}

/** One that stays is not resumed: the backend knows that it is over. */
export const forgetPendingTransfer = (userId: string): Promise<void> =>
  secureStorage.remove(keyOf(userId)).catch(() => {});

const keyOf = (userId: string) => `halu.${userId}.pending_transfer`;
