import { WEB_URL } from '@/core/webUrl';

/** Whether a web host offers the app. Nothing is installed from an address without https. */
export const hasDownloads = WEB_URL.startsWith('https://');
/** We build none; whoever puts one on the host says so. */
export const hasWindowsSetup = process.env.EXPO_PUBLIC_WINDOWS_SETUP === '1';

export const DOWNLOADS_PAGE_URL = `${WEB_URL}/downloads/`;
export const ANDROID_APK_URL = `${DOWNLOADS_PAGE_URL}Halu.apk`;
export const WINDOWS_SETUP_URL = `${DOWNLOADS_PAGE_URL}Halu-Setup.exe`;
export const ANDROID_MANIFEST_URL = `${DOWNLOADS_PAGE_URL}halu-update.json`;

/** The GitHub host whose releases a manifest may name too; empty when there is none. */
export const RELEASE_HOST_URL = (process.env.EXPO_PUBLIC_RELEASE_HOST_URL ?? '')
  .trim()
  .replace(/\/+$/, '');
