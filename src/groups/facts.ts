/** Those that are there, in one line. */
export const facts = (...parts: (string | false | null | undefined)[]): string =>
  parts.filter(Boolean).join(' · ');

/** Somebody who came through another sign-in service may have no username yet. */
export const atName = (username: string | undefined): string => (username ? `@${username}` : '');
