export const deviceModel = 'Test device';
export const systemName = 'Node';
export const systemVersion = '24.1';
export const appVersion = '1.0.0';
