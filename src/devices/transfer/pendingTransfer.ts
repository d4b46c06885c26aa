import { secureStorage } from '@/platform/storage/secureStorage';
import type { EphemeralKeyPair } from '../transport/transferCrypto';

/**
 * A history that is still to be received, one for each account. Stored, so that it survives a
 * restart.
 */
export interface PendingTransfer {
  requestId: string;
  secret: string;
  keyPair: EphemeralKeyPair;
  /** The transfer started when this device was linked, so it resumes without a new request. */
  isLink?: boolean;
}

export const keepPendingTransfer = (userId: string, pending: PendingTransfer): Promise<void> =>
  secureStorage.set(keyOf(userId), JSON.stringify(pending));

export async function readPendingTransfer(userId: string): Promise<PendingTransfer | null> {
  try {
    return JSON.parse((await secureStorage.get(keyOf(userId))) ?? 'null');
  } catch {
    // A new transfer replaces the unreadable one.
    return null;
  }
}

/** Ignores errors. The backend knows that the transfer is over, so it is not resumed. */
export const forgetPendingTransfer = (userId: string): Promise<void> =>
  secureStorage.remove(keyOf(userId)).catch(() => {});

const keyOf = (userId: string) => `halu.${userId}.pending_transfer`;
