import type * as phone from './fonts';

export const loadFonts: typeof phone.loadFonts = async () => {};
