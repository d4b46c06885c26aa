import type * as phone from './clipboard';

export const copyText: typeof phone.copyText = (text) => navigator.clipboard.writeText(text);
export const copySecret = copyText;
