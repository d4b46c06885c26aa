import type * as phone from './steadyClock';

export const steadyNow: typeof phone.steadyNow = () => performance.now();
