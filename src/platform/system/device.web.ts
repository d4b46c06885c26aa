import Constants from 'expo-constants';

const browser = /(Edg|Firefox|Chrome|Safari)(?=\/)/.exec(navigator.userAgent)?.[0] ?? null;

export const deviceModel = browser === 'Edg' ? 'Edge' : browser;
export const systemName = 'Browser';
export const systemVersion = '';
export const appVersion = Constants.expoConfig?.version ?? '';
