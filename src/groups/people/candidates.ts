import { alphabet } from '@/contacts/people';
import { textMatcher } from '@/core/foldText';
import type { ConversationRecord, UserSummary } from '@/core/storage/conversationRecord';

/** Everybody with whom the person shares a chat, sorted by name. */
export function peopleInChats(conversations: ConversationRecord[], userId?: string): UserSummary[] {
  const everybody = conversations.flatMap(({ otherUser, members }) => otherUser ?? members);
  return eachOnce(everybody)
    .filter(({ id }) => id !== userId)
    .sort((first, second) => alphabet.compare(first.displayName, second.displayName));
}

/** The other person of each direct chat, in the order of the chats. */
export const chatPartners = (conversations: ConversationRecord[]): UserSummary[] =>
  eachOnce(conversations.flatMap(({ otherUser }) => otherUser ?? []));

/**
 * People whose name or username contains the query. Known people come first, then people from the
 * directory.
 */
export function matching(known: UserSummary[], found: UserSummary[], query: string): UserSummary[] {
  const isWanted = textMatcher(query.trim().replace(/^@/, ''));
  return eachOnce([...known, ...found]).filter(
    ({ displayName, username }) => isWanted(displayName) || isWanted(username),
  );
}

/** Removes the person if they are picked, otherwise adds them at the end. */
export const toggled = (picked: UserSummary[], person: UserSummary): UserSummary[] =>
  picked.some(({ id }) => id === person.id)
    ? picked.filter(({ id }) => id !== person.id)
    : [...picked, person];

const eachOnce = (people: UserSummary[]) => [
  ...new Map(people.map((person) => [person.id, person])).values(),
];
