import { isSignedIn } from '@/core/auth/session';
import { callProcedure } from '@/core/backend';
import { cryptoManager } from '@/core/crypto/cryptoManager';
import { keyDirectory } from '@/core/crypto/keyDirectory';
import { partyFingerprint, type SafetyNumberParty } from '@/core/crypto/safetyNumber';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { databaseService } from '@/core/storage/databaseService';
import { getSodium } from '@/platform/crypto/sodium';

export type QrVerifyResult = 'verified' | 'mismatch' | 'unavailable';

export interface Comparison {
  number: string;
  /** "changed" means that another number was verified before. */
  state: 'verified' | 'unverified' | 'changed';
}

/** Returns null if the person has no devices. */
export const fingerprintForUser = async (userId: string): Promise<string | null> =>
  fingerprintOf(await partyOf(userId));

export async function resolveUsername(username: string): Promise<UserSummary | null> {
  const row = await callProcedure('resolve_username', { p_username: username });
  if (!row) return null;
  const { id, display_name: displayName, avatar_reference: avatarReference, about } = row;
  return { id, username: row.username, displayName, avatarReference, about };
}

/**
 * Compares the current safety number with the verified one. Returns null if the contact has no
 * devices.
 */
export async function compareSafetyNumber(
  ownUserId: string,
  contactUserId: string,
): Promise<Comparison | null> {
  const [mine, theirs] = await Promise.all([partyOf(ownUserId), partyOf(contactUserId)]);
  if (theirs.keys.length === 0) return null;
  const number = await cryptoManager.computeSafetyNumber(mine, theirs);
  const verified = await databaseService.getVerifiedSafetyNumber(contactUserId);
  if (verified === null) return { number, state: 'unverified' };
  return { number, state: verified === number ? 'verified' : 'changed' };
}

/** Returns true only while the verified number is the current one. */
export async function isVerified(ownUserId: string, contactUserId: string): Promise<boolean> {
  if ((await databaseService.getVerifiedSafetyNumber(contactUserId)) === null) return false;
  return (await compareSafetyNumber(ownUserId, contactUserId))?.state === 'verified';
}

/**
 * Verifies a contact with a scanned code. A code that doesn't match also removes an earlier
 * verification.
 */
export async function verifyContactFromQr(
  ownUserId: string,
  contactUserId: string,
  scannedFingerprint: string,
): Promise<QrVerifyResult> {
  const conclude = async (result: QrVerifyResult, number: string | null) => {
    if (!isSignedIn(ownUserId)) return 'unavailable';
    await databaseService.setVerifiedSafetyNumber(contactUserId, number);
    return result;
  };
  // Load the keys only once, so that the keys that are checked are the ones that count as verified.
  const theirs = await partyOf(contactUserId);
  const fingerprint = await fingerprintOf(theirs);
  if (fingerprint === null) return 'unavailable';
  if (fingerprint !== scannedFingerprint) return conclude('mismatch', null);
  const mine = await partyOf(ownUserId);
  if (mine.keys.length === 0) return 'unavailable';
  return conclude('verified', await cryptoManager.computeSafetyNumber(mine, theirs));
}

const partyOf = async (userId: string): Promise<SafetyNumberParty> => ({
  userId,
  keys: await keyDirectory.getUserKeys(userId),
});

const fingerprintOf = async ({ userId, keys }: SafetyNumberParty): Promise<string | null> =>
  keys.length === 0 ? null : partyFingerprint(await getSodium(), userId, keys);
