import type * as phone from './deviceLock';

export const deviceLock: typeof phone.deviceLock = null;
