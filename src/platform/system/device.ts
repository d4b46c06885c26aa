import { nativeApplicationVersion } from 'expo-application';
import { deviceName, modelName, osVersion } from 'expo-device';

/** What people recognise this device by, such as "Pixel 9"; null where the system does not tell. */
export const deviceModel: string | null = modelName ?? deviceName;

export const systemName: string = 'Android';
/** Such as "16"; empty where it is not known. */
export const systemVersion: string = osVersion ?? '';

export const appVersion: string = nativeApplicationVersion ?? '';
