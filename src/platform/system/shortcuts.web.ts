import type * as phone from './shortcuts';

/** A browser has no icon that could hold them. */
export const hasShortcuts = false;
export const setShortcuts: typeof phone.setShortcuts = async () => {};
export const onShortcut: typeof phone.onShortcut = () => () => {};
