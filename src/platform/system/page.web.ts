import type * as phone from './page';

export const setPageLanguage: typeof phone.setPageLanguage = (code) => {
  document.documentElement.lang = code;
};

export const setPageScheme: typeof phone.setPageScheme = (isDark) => {
  document.documentElement.style.colorScheme = isDark ? 'dark' : 'light';
};

export const walksHistory = true;

export const pageAddress = globalThis.location?.origin ?? '';

export const reloadPage: typeof phone.reloadPage = () => {
  fetch('/', { method: 'HEAD', cache: 'no-store' }).then(
    () => location.reload(),
    () => {},
  );
};

export const onPageEnd: typeof phone.onPageEnd = (listener) => {
  globalThis.addEventListener?.('pagehide', listener);
  return () => globalThis.removeEventListener?.('pagehide', listener);
};
