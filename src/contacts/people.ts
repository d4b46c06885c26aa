import type { ConversationRecord, UserSummary } from '@/core/storage/conversationRecord';

/** Created once, because sorting without a collator takes a phone twenty times as long. */
export const alphabet = new Intl.Collator();

export const byName = (one: { displayName: string }, other: { displayName: string }): number =>
  alphabet.compare(one.displayName, other.displayName);

/** Returns everybody with whom there is a direct chat, sorted by name. */
export function knownPeople(conversations: ConversationRecord[]): UserSummary[] {
  const people = new Map<string, UserSummary>();
  for (const { otherUser } of conversations) if (otherUser) people.set(otherUser.id, otherUser);
  return [...people.values()].sort(byName);
}

/** Groups sorted people by initial. Without this, names with É would be among those with E. */
export const groupedByInitial = (people: UserSummary[]): UserSummary[] =>
  Object.values(Object.groupBy(people, initialOf)).flatMap((group = []) => group);

/** Returns the first letter of a person's name, or "#" if it doesn't start with a letter. */
export const initialOf = ({ displayName }: UserSummary): string =>
  /^\s*(\p{L})/u.exec(displayName)?.[1]?.toLocaleUpperCase() ?? '#';
