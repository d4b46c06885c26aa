/** Browsers read aloud, break words and translate by it. */
export const setPageLanguage = (_code: string): void => {};

/** Browsers draw scroll bars and their own controls by it. */
export const setPageScheme = (_isDark: boolean): void => {};

/** Whether "back" walks through everything that was shown, as in a browser. */
export const walksHistory: boolean = false;

/** Whence the app was loaded; empty where it is installed. */
export const pageAddress: string = '';

/** Whether there is a line to it. */
export const reachesPageAddress = async (): Promise<boolean> => false;

/** Not without a line: the browser would put a page of its own in place of the app. */
export const reloadPage = async (): Promise<void> => {};

/** The tab is closed, or loads something else: there is time for no `await`. Gives what ends this. */
export const onPageEnd =
  (_listener: () => void): (() => void) =>
  () => {};
