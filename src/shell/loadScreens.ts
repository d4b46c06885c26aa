/** Phones have the code of all screens from the start. */
export const loadScreens = async (_routes: string[]): Promise<void> => {};

export const isScreenLoaded = (_route: string): boolean => true;
