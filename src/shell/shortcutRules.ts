import type { Flags } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { conversationTitle, splitArchived } from '@/messages/list/conversationRules';
import type { Shortcut } from '@/platform/system/shortcuts';

const MAX_SHORTCUTS = 4;

/** Returns the person's favourites, then other pinned chats, each in the order of the chat list. */
export function shortcutsFor(conversations: ConversationRecord[], favorites: Flags): Shortcut[] {
  const { active } = splitArchived(conversations);
  return [
    ...active.filter(({ id }) => favorites[id]),
    ...active.filter(({ id, pinnedAt }) => pinnedAt && !favorites[id]),
  ]
    .slice(0, MAX_SHORTCUTS)
    .map((conversation) => ({
      id: `chat:${conversation.id}`,
      title: conversationTitle(conversation),
      icon: 'chat_shortcut',
      params: { href: `/chat/${conversation.id}` },
    }));
}

/**
 * Returns the id of the chat that a shortcut opens. Launchers keep old shortcuts for a long time,
 * so any other address is ignored.
 */
export const chatOfShortcut = (href: unknown): string | undefined =>
  /^\/chat\/([0-9a-f-]{36})$/i.exec(String(href))?.[1];
