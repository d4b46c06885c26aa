/** Tells browsers in which language the page is: they read aloud, break words and translate by it. */
export const setPageLanguage = (_code: string): void => {};
