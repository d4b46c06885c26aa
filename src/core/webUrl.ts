import { pageAddress } from '@/platform/system/page';

/**
 * Where people find Halu and its downloads, without a slash at the end. The browser build knows it
 * from its own address; empty when nobody has told the phone.
 */
export const WEB_URL: string =
  (process.env.EXPO_PUBLIC_WEB_URL ?? '').trim().replace(/\/+$/, '') || pageAddress;
