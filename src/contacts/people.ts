import type { ConversationRecord, UserSummary } from '@/core/storage/conversationRecord';

/** Made once: sorting without it takes a phone twenty times as long. */
export const alphabet = new Intl.Collator();

export const byName = (one: { displayName: string }, other: { displayName: string }): number =>
  alphabet.compare(one.displayName, other.displayName);

/** Everybody with whom there is a direct chat, by name. */
export function knownPeople(conversations: ConversationRecord[]): UserSummary[] {
  const people = new Map<string, UserSummary>();
  for (const { otherUser } of conversations) if (otherUser) people.set(otherUser.id, otherUser);
  return [...people.values()].sort(byName);
}

/** Brings those together whose names begin alike: the alphabet has É among the E. */
export const groupedByInitial = (people: UserSummary[]): UserSummary[] =>
  Object.values(Object.groupBy(people, initialOf)).flatMap((group = []) => group);

/** The letter under which somebody stands; "#" when the name begins with none. */
export const initialOf = ({ displayName }: UserSummary): string =>
  /^\s*(\p{L})/u.exec(displayName)?.[1]?.toLocaleUpperCase() ?? '#';
