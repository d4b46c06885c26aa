import type * as phone from './locale';

export const deviceLanguages: typeof phone.deviceLanguages = () => ['en'];
