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
  /** Changed: another number was verified before. */
  state: 'verified' | 'unverified' | 'changed';
}

/** Null for somebody without devices. */
export const fingerprintForUser = async (userId: string): Promise<string | null> =>
  fingerprintOf(await partyOf(userId));

export async function resolveUsername(username: string): Promise<UserSummary | null> {
  const row = await callProcedure('resolve_username', { p_username: username });
  if (!row) return null;
  const { id, display_name: displayName, avatar_reference: avatarReference, about } = row;
  return { id, username: row.username, displayName, avatarReference, about };
}

/** The number as it is now, held against the verified one. Null when the contact has no devices. */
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

/** Only while the verified number is the current one. */
export async function isVerified(ownUserId: string, contactUserId: string): Promise<boolean> {
  if ((await databaseService.getVerifiedSafetyNumber(contactUserId)) === null) return false;
  return (await compareSafetyNumber(ownUserId, contactUserId))?.state === 'verified';
}

/** A code that does not match also takes an earlier verification away. */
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
  // Asked for once: the keys that are checked are the keys that count as verified.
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
