import type * as phone from './screenCapture';

export const screenProtectionSupported: typeof phone.screenProtectionSupported = () => false;
export const preventScreenCapture: typeof phone.preventScreenCapture = async () => {};
export const allowScreenCapture: typeof phone.allowScreenCapture = async () => {};
