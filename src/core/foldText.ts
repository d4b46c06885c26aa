import { onSignedOut } from './auth/signOutSteps';

/** More than the names of 5,000 people, so that searching among them doesn't fold them again. */
const MAX_NAMES = 20_000;

const foldedNames = new Map<string, string>();
onSignedOut(() => foldedNames.clear());

/** For comparing texts: ignores case, and that keyboards write some letters in two ways. */
export const foldText = (text: string): string => text.normalize().toLowerCase();

/** `foldText` with a cache, because a search compares all names again after each typed letter. */
export function foldName(name: string): string {
  let folded = foldedNames.get(name);
  if (folded === undefined) {
    if (foldedNames.size >= MAX_NAMES) foldedNames.clear();
    folded = foldText(name);
    foldedNames.set(name, folded);
  }
  return folded;
}

/** Returns a function that checks whether a name contains the query. An empty query matches all. */
export function nameMatcher(query: string): (name?: string | null) => boolean {
  const wanted = foldName(query.trim());
  return (name) => foldName(name ?? '').includes(wanted);
}
