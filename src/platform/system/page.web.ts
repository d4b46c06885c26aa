import type * as phone from './page';

const ANSWER_MS = 5000;

export const setPageLanguage: typeof phone.setPageLanguage = (code) => {
  document.documentElement.lang = code;
};

export const setPageScheme: typeof phone.setPageScheme = (isDark) => {
  document.documentElement.style.colorScheme = isDark ? 'dark' : 'light';
};

export const walksHistory = true;

export const pageAddress = globalThis.location?.origin ?? '';

export const reachesPageAddress: typeof phone.reachesPageAddress = () =>
  fetch('/', { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(ANSWER_MS) }).then(
    () => true,
    () => false,
  );

export const reloadPage: typeof phone.reloadPage = async () => {
  if (await reachesPageAddress()) location.reload();
};

export const onPageEnd: typeof phone.onPageEnd = (listener) => {
  globalThis.addEventListener?.('pagehide', listener);
  return () => globalThis.removeEventListener?.('pagehide', listener);
};
