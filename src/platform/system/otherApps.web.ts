import type * as phone from './otherApps';

const LEAVING_LIMIT_MS = 3000;

/** A browser does not tell whether an app has opened, but the page then loses the focus. */
export const openApp: typeof phone.openApp = async (address) => {
  // On a computer there is no such app, and some browsers would put an error page in our place.
  if (!/Android|iPhone|iPad/.test(navigator.userAgent)) return false;
  return new Promise((resolve) => {
    const signal = AbortSignal.timeout(LEAVING_LIMIT_MS);
    signal.addEventListener('abort', () => resolve(false));
    addEventListener('blur', () => resolve(true), { signal });
    location.assign(address);
  });
};

export const openLink: typeof phone.openLink = (address) => {
  window.open(address, '_blank', 'noopener,noreferrer');
};
