import type * as phone from './keyboard';

/** Browsers do it by themselves. */
export const showKeyboard: typeof phone.showKeyboard = () => {};
