/** Joins the parts that are not empty, as in "@asha · Admin". */
export const facts = (...parts: (string | false | null | undefined)[]): string =>
  parts.filter(Boolean).join(' · ');

/** People who signed up through another sign-in service may have no username yet. */
export const atName = (username: string | undefined): string => (username ? `@${username}` : '');
