import type * as phone from './shortcuts';

/** Browsers have no app icon with a menu. */
export const hasShortcuts = false;
export const setShortcuts: typeof phone.setShortcuts = async () => {};
export const onShortcut: typeof phone.onShortcut = () => () => {};
