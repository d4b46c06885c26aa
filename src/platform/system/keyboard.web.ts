import type * as phone from './keyboard';

/** Browsers show the keyboard by themselves. */
export const showKeyboard: typeof phone.showKeyboard = () => {};
