import { openAuthSessionAsync } from 'expo-web-browser';

/** Where pages of the sign-in service and links in its mails lead back to. */
export const returnLink: string = 'halu://auth-callback';

/** Gives the address at which the page came back, or null when the person closed it. */
export async function openSignInWindow(address: string): Promise<string | null> {
  const result = await openAuthSessionAsync(address, returnLink);
  return result.type === 'success' ? result.url : null;
}
