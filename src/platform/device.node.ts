/**
 * Fixed values, so results don't depend on the machine.
 */
export const deviceModel = 'Test device';
export const systemName = 'Node';
export const appVersion = '1.0.0';
