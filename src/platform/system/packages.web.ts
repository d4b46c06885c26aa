import type * as phone from './packages';

export const packages: typeof phone.packages = null;
