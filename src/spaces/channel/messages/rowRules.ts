import dayjs from 'dayjs';
import type { SpaceMessage } from '../../model/message';
import type { SpaceMember } from '../../model/space';
import { isStored } from '../../state/messagePage';
import type { SpacesPrefs } from '../../state/spacesPrefs';

const GROUP_GAP_MS = 5 * 60_000;

/** It goes on under the one before, without avatar and name. */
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

/** Null when all is read, or when reading ended further back than what is loaded. */
export function firstUnreadId(
  messages: SpaceMessage[],
  lastReadId: string | null | undefined,
): string | null {
  const place = messages.findIndex(({ id }) => id === lastReadId);
  if (place < 0) return null;
  // What the person could not send is not news to them.
  return messages.slice(place + 1).find(isStored)?.id ?? null;
}
