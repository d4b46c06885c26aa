import type * as phone from './signInWindow';

export const returnLink = 'halu://auth-callback';

/** The test backend asks nobody: it answers with the way back. */
export const openSignInWindow: typeof phone.openSignInWindow = async (address) =>
  (await fetch(address, { redirect: 'manual' })).headers.get('location');
