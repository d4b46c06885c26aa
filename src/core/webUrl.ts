import { pageAddress } from '@/platform/system/page';

/**
 * The address where people find Halu and its downloads, without a slash at the end. The browser
 * build uses its own address. On a phone, it is empty if it was not configured.
 */
export const WEB_URL: string =
  (process.env.EXPO_PUBLIC_WEB_URL ?? '').trim().replace(/\/+$/, '') || pageAddress;
