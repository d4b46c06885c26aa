import { WEB_URL } from '@/core/webUrl';
import { packages } from '@/platform/system/packages';

/** Whether a web host offers the app. Halu installs nothing from an address without HTTPS. */
export const hasDownloads = WEB_URL.startsWith('https://');
/**
 * Whether there is an Android package beside this web build. An installed app came from such a
 * package.
 */
export const hasAndroidPackage =
  packages !== null || process.env.EXPO_PUBLIC_ANDROID_PACKAGE === '1';
/** Halu's own build creates no Windows setup. Set this variable if the host offers one. */
export const hasWindowsSetup = process.env.EXPO_PUBLIC_WINDOWS_SETUP === '1';

export const DOWNLOADS_PAGE_URL = `${WEB_URL}/downloads/`;
export const ANDROID_APK_URL = `${DOWNLOADS_PAGE_URL}Halu.apk`;
export const WINDOWS_SETUP_URL = `${DOWNLOADS_PAGE_URL}Halu-Setup.exe`;
export const ANDROID_MANIFEST_URL = `${DOWNLOADS_PAGE_URL}halu-update.json`;

/** A GitHub host whose releases a manifest may also offer. Empty if there is none. */
export const RELEASE_HOST_URL = (process.env.EXPO_PUBLIC_RELEASE_HOST_URL ?? '')
  .trim()
  .replace(/\/+$/, '');
