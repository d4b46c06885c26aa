import type * as phone from './AdFrame';

/** The page would have to let scripts from anywhere in. */
export const canShowAds = false;
export const AdFrame: typeof phone.AdFrame = () => null;
