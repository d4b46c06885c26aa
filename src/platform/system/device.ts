import { nativeApplicationVersion } from 'expo-application';
import { deviceName, modelName, osVersion } from 'expo-device';

/** The name by which people recognise this device, such as "Pixel 9". Null if unknown. */
export const deviceModel: string | null = modelName ?? deviceName;

export const systemName: string = 'Android';
/** For example "16". Empty if unknown. */
export const systemVersion: string = osVersion ?? '';

export const appVersion: string = nativeApplicationVersion ?? '';
