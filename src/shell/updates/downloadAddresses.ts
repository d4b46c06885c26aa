import { WEB_URL } from '@/core/webUrl';
import { packages } from '@/platform/system/packages';

/** Whether a web host offers the app. Nothing is installed from an address without https. */
export const hasDownloads = WEB_URL.startsWith('https://');
/** Whether one lies beside this build for the web. The app on a phone has come from one. */
export const hasAndroidPackage =
  packages !== null || process.env.EXPO_PUBLIC_ANDROID_PACKAGE === '1';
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
