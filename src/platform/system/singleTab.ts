/** Does nothing on phones, where the app only runs once. */

/** Resolves when no other tab runs the app. Calls `onWait` if it has to wait for another tab. */
export const becomeOnlyTab = async (_onWait: () => void): Promise<void> => {};

/** Makes the other tabs reload and wait for this one. */
export const sendOthersAway = (): void => {};
