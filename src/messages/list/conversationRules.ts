/*
 * Holds the rules by which chats are titled, ordered, pinned, archived, muted and counted. The
 * functions work on the records they are given and leave them unchanged; a caller has to store any
 * result itself. The order of the list rests on the activity time, and the badge total on the
 * split by archive mark.
 */
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { tx } from '@/i18n/phrases';
import { isAfter, sortingKey, toMillis } from '../format/times';
import { refuse, type Verdict } from '../rules/verdict';

export const PINNED_LIMIT = 3;

/**
 * `||` also replaces an empty name, which `??` would let through as a blank title.
 */
export function conversationTitle(conversation: ConversationRecord): string {
  return conversation.conversationType === 'direct'
    ? conversation.otherUser?.displayName || 'Unknown'
    : conversation.groupName || 'Group';
}

/**
 * A chat without messages ranks by its `updatedAt`.
 */
export const activityTime = ({ lastMessage, updatedAt }: ConversationRecord): string =>
  lastMessage?.createdAt ?? updatedAt;

/**
 * Pinned chats come first, with the last pinned on top. The others are sorted by latest activity.
 */
export const sortConversations = (conversations: ConversationRecord[]): ConversationRecord[] =>
  conversations
    .map((conversation) => ({
      conversation,
      pinned: sortingKey(conversation.pinnedAt),
      active: sortingKey(activityTime(conversation)),
    }))
    .sort((first, second) => second.pinned - first.pinned || second.active - first.active)
    .map(({ conversation }) => conversation);

export function canPin(conversations: ConversationRecord[], conversationId: string): Verdict {
  // Counts archived chats too if they have a pin, as long as the caller passes them in.
  const pinned = conversations.filter(({ pinnedAt }) => pinnedAt);
  if (pinned.length < PINNED_LIMIT || pinned.some(({ id }) => id === conversationId))
    return { ok: true };
  return refuse(tx('You can only pin up to {{limit}} chats.', { limit: PINNED_LIMIT }));
}

/**
 * Both filters test the same mark, so a chat lands in exactly one list, in its given order.
 */
export const splitArchived = (
  conversations: ConversationRecord[],
): Record<'active' | 'archived', ConversationRecord[]> => ({
  active: conversations.filter(({ archivedAt }) => !archivedAt),
  archived: conversations.filter(({ archivedAt }) => archivedAt),
});

/** Whether a new message unarchives a chat. */
export const shouldAutoUnarchive = (
  archivedAt: string | null,
  lastIncomingAt: string | undefined,
  keepArchived: boolean,
): boolean => !keepArchived && archivedAt !== null && isAfter(lastIncomingAt, archivedAt);

/**
 * 'infinity' is compared as a word before any time is parsed. Otherwise the end must be later than
 * `now`; an end equal to `now` no longer mutes.
 */
export const isMuted = (
  { mutedUntil }: Pick<ConversationRecord, 'mutedUntil'>,
  now = Date.now(),
): boolean => mutedUntil === 'infinity' || toMillis(mutedUntil) > now;

/** For the badge of the chats tab. */
export const totalUnread = (conversations: ConversationRecord[]): number =>
  splitArchived(conversations).active.reduce((sum, { unreadCount }) => sum + unreadCount, 0);
