import { allowScreenCaptureAsync, preventScreenCaptureAsync } from 'expo-screen-capture';

/** Whether this device can keep a screen from being photographed. */
export const screenProtectionSupported = (): boolean => true;

/** Lasts until it is allowed again under every key under which it was prevented. */
export const preventScreenCapture = (key: string): Promise<void> => preventScreenCaptureAsync(key);

export const allowScreenCapture = (key: string): Promise<void> => allowScreenCaptureAsync(key);
