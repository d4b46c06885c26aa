import dayjs from 'dayjs';
import type { SpaceMessage } from '../../model/message';
import type { SpaceMember } from '../../model/space';
import { isStored } from '../../state/messagePage';
import type { SpacesPrefs } from '../../state/spacesPrefs';

const GROUP_GAP_MS = 5 * 60_000;

/** Whether the message is shown below the previous one without its own avatar and name. */
export function isGrouped(message: SpaceMessage, prev: SpaceMessage | undefined): boolean {
  if (prev?.authorId !== message.authorId || message.replyToId) return false;
  if (prev.kind === 'join' || prev.kind === 'system') return false;
  return Date.parse(message.createdAt) - Date.parse(prev.createdAt) < GROUP_GAP_MS;
}

export const beginsDay = (message: SpaceMessage, prev: SpaceMessage | undefined): boolean =>
  !prev || !dayjs(message.createdAt).isSame(prev.createdAt, 'day');

export function mentionsMember(
  { authorId, mentions, mentionEveryone, mentionRoles }: SpaceMessage,
  member: SpaceMember | undefined,
  { suppressEveryone, suppressRoles }: Pick<SpacesPrefs, 'suppressEveryone' | 'suppressRoles'>,
): boolean {
  if (!member || member.userId === authorId) return false;
  if (mentions.includes(member.userId) || (mentionEveryone && !suppressEveryone)) return true;
  return !suppressRoles && mentionRoles.some((id) => member.roleIds.includes(id));
}

/** Returns null if everything was read, or if the last read message is not loaded. */
export function firstUnreadId(
  messages: SpaceMessage[],
  lastReadId: string | null | undefined,
): string | null {
  const place = messages.findIndex(({ id }) => id === lastReadId);
  if (place < 0) return null;
  // Skip the person's own messages that were not sent.
  return messages.slice(place + 1).find(isStored)?.id ?? null;
}
