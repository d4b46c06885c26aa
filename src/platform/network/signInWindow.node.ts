import type * as phone from './signInWindow';

export const returnLink = 'halu://auth-callback';

/**
 * Signs in with the account that the test has put on the device. Without one, the person closes the
 * page.
 */
export const openSignInWindow: typeof phone.openSignInWindow = async (address) => {
  const email = thisDevice.values.get('google account');
  if (!email) return null;
  const body = new URLSearchParams({ email });
  const answer = await fetch(address, { method: 'POST', body, redirect: 'manual' });
  return answer.headers.get('location');
};
