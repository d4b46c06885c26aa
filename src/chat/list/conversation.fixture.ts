/*
 * Builds a conversation record for tests around one person, with quiet defaults that the caller
 * can override.
 */
import type { ConversationRecord } from '@/core/storage/conversationRecord';

/** A direct chat with somebody, or a group when `groupName` is given. */
export function chatWith(
  name: string,
  { groupName = null, ...changes }: Partial<ConversationRecord> = {},
): ConversationRecord {
  // The username differs from the name, so tests can search for either: Asha becomes asha_x.
  const person = {
    id: name,
    username: `${name.toLowerCase()}_x`,
    displayName: name,
    avatarReference: null,
    about: null,
    role: 'member' as const,
    lastDeliveredAt: null,
    lastReadAt: null,
  };
  // The changes are spread last and so win over the defaults, even over the id.
  return {
    id: groupName ?? name,
    conversationType: groupName ? 'group' : 'direct',
    groupName,
    otherUser: groupName ? undefined : person,
    members: [person],
    unreadCount: 0,
    createdAt: '2026-03-05T10:00:00Z',
    updatedAt: '2026-03-05T10:00:00Z',
    pinnedAt: null,
    archivedAt: null,
    ...changes,
  };
}
