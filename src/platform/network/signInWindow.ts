import { openAuthSessionAsync } from 'expo-web-browser';

/** The address to which the sign-in service's pages and the links in its emails return. */
export const returnLink: string = 'halu://auth-callback';

/** Returns the address to which the page returned, or null if the person closed it. */
export async function openSignInWindow(address: string): Promise<string | null> {
  const result = await openAuthSessionAsync(address, returnLink);
  return result.type === 'success' ? result.url : null;
}
