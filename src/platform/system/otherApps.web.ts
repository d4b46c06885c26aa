import type * as phone from './otherApps';

const LEAVING_LIMIT_MS = 3000;

/**
 * Browsers don't report whether an app has opened. But when one opens, the page loses the focus.
 */
export const openApp: typeof phone.openApp = async (address) => {
  // Computers have no such apps, and some browsers would replace Halu with an error page.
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
