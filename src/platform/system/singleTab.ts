/** A phone runs the app once by itself. */

/** Resolves when no other tab runs the app; `onWait` is told when one does. */
export const becomeOnlyTab = async (_onWait: () => void): Promise<void> => {};

/** Makes the other tabs give way to this one. */
export const sendOthersAway = (): void => {};
