/** Sets the page's language, which browsers use for screen readers, hyphenation and translation. */
export const setPageLanguage = (_code: string): void => {};

/** Sets the page's colour scheme, in which browsers draw scroll bars and their own controls. */
export const setPageScheme = (_isDark: boolean): void => {};

/** Whether "back" goes through all screens that were shown, as in a browser. */
export const walksHistory: boolean = false;

/** The address from which the app was loaded. Empty in the installed app. */
export const pageAddress: string = '';

/** Whether the server at `pageAddress` can be reached. */
export const reachesPageAddress = async (): Promise<boolean> => false;

/**
 * Reloads the page. Does nothing while offline, because the browser would replace the app with its
 * own error page.
 */
export const reloadPage = async (): Promise<void> => {};

/**
 * Calls the listener when the tab is closed or loads another page. There is no time to await
 * anything in it. Returns a function that unsubscribes.
 */
export const onPageEnd =
  (_listener: () => void): (() => void) =>
  () => {};
