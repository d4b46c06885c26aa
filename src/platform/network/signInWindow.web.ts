import { maybeCompleteAuthSession, openAuthSessionAsync } from 'expo-web-browser';
import type * as phone from './signInWindow';

// The sign-in page returns to Halu in its own window. There, this call passes the address to the
// window that waits for it.
maybeCompleteAuthSession();

export const returnLink = `${window.location.origin}/auth-callback`;

export const openSignInWindow: typeof phone.openSignInWindow = async (address) => {
  const result = await openAuthSessionAsync(address, returnLink);
  return result.type === 'success' ? result.url : null;
};
