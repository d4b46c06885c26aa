import { maybeCompleteAuthSession, openAuthSessionAsync } from 'expo-web-browser';
import type * as phone from './signInWindow';

// The page comes back in a window of its own, where this hands its address to the one that waits.
maybeCompleteAuthSession();

export const returnLink = `${window.location.origin}/auth-callback`;

export const openSignInWindow: typeof phone.openSignInWindow = async (address) => {
  const result = await openAuthSessionAsync(address, returnLink);
  return result.type === 'success' ? result.url : null;
};
