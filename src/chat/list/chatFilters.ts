import { textMatcher } from '@/core/foldText';
import type { Flags } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { conversationTitle, splitArchived } from '@/messages/list/conversationRules';

export type ChatFilter = 'all' | 'unread' | 'favorites' | 'groups' | 'direct';

/** What the person has marked on this device. */
export interface OwnMarks {
  favorites: Flags;
  markedUnread: Flags;
}

/** Whether a chat has unread messages or was marked as unread. */
export const isUnread = ({ id, unreadCount }: ConversationRecord, markedUnread: Flags): boolean =>
  unreadCount > 0 || Boolean(markedUnread[id]);

/** A search also finds archived chats. */
export function findChats(
  conversations: ConversationRecord[],
  query: string,
  filter: ChatFilter,
  marks: OwnMarks,
): ConversationRecord[] {
  const isWanted = textMatcher(query);
  const candidates = query.trim()
    ? conversations.filter((conversation) => namesOf(conversation).some((name) => isWanted(name)))
    : splitArchived(conversations).active;
  return candidates.filter((conversation) => passes(conversation, filter, marks));
}

/** Names by which a search finds a chat: its own, and those of the people in it. */
function namesOf(conversation: ConversationRecord): string[] {
  const { conversationType, otherUser, members } = conversation;
  const people =
    conversationType === 'group'
      ? members.flatMap(({ displayName, username }) => [displayName, username])
      : [otherUser?.username ?? ''];
  return [conversationTitle(conversation), ...people];
}

function passes(
  conversation: ConversationRecord,
  filter: ChatFilter,
  { favorites, markedUnread }: OwnMarks,
): boolean {
  switch (filter) {
    case 'all':
      return true;
    case 'unread':
      return isUnread(conversation, markedUnread);
    case 'favorites':
      return Boolean(favorites[conversation.id]);
    case 'groups':
      return conversation.conversationType === 'group';
    case 'direct':
      return conversation.conversationType === 'direct';
  }
}
