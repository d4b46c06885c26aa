import type { AccountDevice } from '@/core/auth/authRepository';
import { requireSession } from '@/core/auth/session';
import { keyDirectory } from '@/core/crypto/keyDirectory';

/**
 * The identity keys of devices that count in the person's safety number but are missing in the given
 * list of their active devices. Only a backend that hides a device from its owner causes them.
 */
export async function findUnlistedKeys(listed: AccountDevice[]): Promise<string[]> {
  const { userId, deviceId } = requireSession();
  const others = listed.filter(({ id }) => id !== deviceId);
  const counted = new Set(await keyDirectory.getOtherIdentityKeys(userId));
  return [...counted].filter((key) => !others.some(({ publicKey }) => publicKey === key));
}
