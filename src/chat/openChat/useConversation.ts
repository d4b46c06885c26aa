import type { ConversationMember, ConversationRecord } from '@/core/storage/conversationRecord';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationTitle } from '@/messages/list/conversationRules';
import { useMessagesStore } from '@/messages/openChat/openChatStore';

interface Conversation {
  /** Null while the conversation is not loaded. */
  conversation: ConversationRecord | null;
  name: string;
  isGroup: boolean;
  members: ConversationMember[];
}

const NOBODY: ConversationMember[] = [];

/** A conversation. Until it is opened, its data comes from the list of chats. */
export function useConversation(conversationId: string): Conversation {
  const t = useT();
  const opened = useMessagesStore(({ chats }) => chats[conversationId]?.conversation);
  const listed = useChatsStore(({ conversations }) =>
    conversations.find(({ id }) => id === conversationId),
  );
  const conversation = opened ?? listed ?? null;
  return {
    conversation,
    name: conversation ? conversationTitle(conversation) : t('thread.loading'),
    isGroup: conversation?.conversationType === 'group',
    members: conversation?.members ?? NOBODY,
  };
}

/**
 * The current version of a message, which may have changed since it was tapped. Null when it is
 * gone.
 */
export const useShownMessage = (conversationId: string, messageId: string | null) =>
  useMessagesStore(({ chats }): MessageRecord | undefined =>
    chats[conversationId]?.messages.find(({ id }) => id === messageId),
  ) ?? null;
