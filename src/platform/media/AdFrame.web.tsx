import type * as phone from './AdFrame';

/** Ads would require that Halu's own page allows scripts from any site. */
export const canShowAds = false;
export const AdFrame: typeof phone.AdFrame = () => null;
