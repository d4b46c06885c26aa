import { useAuthStore } from '@/core/auth/authStore';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { messageRepository } from '@/messages/messageRepository';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { EndNotice } from '../messageList/EndNotice';
import { MessageList } from '../messageList/MessageList';
import type { ChatMessaging } from './useChatMessaging';
import { useConversation } from './useConversation';

interface MessagesProps {
  conversationId: string;
  messaging: ChatMessaging;
  /** The search text, whose words are highlighted. */
  highlight?: string;
  isTyping: boolean;
  onOpenActions: (message: MessageRecord) => void;
  onRetry: (message: MessageRecord) => void;
  /** Missing for people who may only read. */
  onReply?: (message: MessageRecord) => void;
  /** Missing in groups that were deleted or that the person has left. */
  onReact?: (message: MessageRecord, emoji: string) => void;
  /** Called when the person leaves the list by keyboard. */
  onLeave: () => void;
}

/** How long a message stays highlighted after a tap on its quote. */
const QUOTE_FOCUS_MS = 1800;

/** The messages of one conversation, read from the stores. */
export function Messages({ conversationId, messaging, highlight, isTyping, ...on }: MessagesProps) {
  const { conversation, name, isGroup, members } = useConversation(conversationId);
  const chat = useMessagesStore(({ chats }) => chats[conversationId]);
  const { loadOlder, loadNewer } = useMessagesStore.getState();
  const userId = useAuthStore(({ user }) => user?.id);
  const isDemo = useAuthStore((state) => state.isDemo);
  const marks = conversation?.marksAtLeaving ?? members;

  return (
    <MessageList
      messages={chat?.messages ?? NO_MESSAGES}
      bubble={{
        isGroup,
        highlight,
        mentions: isGroup ? members.map(({ displayName }) => displayName) : undefined,
        selfName: members.find(({ id }) => id === userId)?.displayName,
        selecting: messaging.selecting,
        onLongPress: on.onOpenActions,
        onRetry: on.onRetry,
        onToggleSelect: messaging.toggleSelect,
        onQuickReact: on.onReact,
        onReply: on.onReply,
        onQuotePress: (messageId) => showQuoted(conversationId, messageId),
      }}
      statusOf={(message) =>
        userId ? messageRepository.statusFor(message, marks, userId) : message.status
      }
      chatName={name}
      unread={chat?.unread ?? null}
      isLoading={chat?.isLoading ?? true}
      isLoadingOlder={chat?.isLoadingOlder ?? false}
      hasMore={chat?.hasMore ?? false}
      onLoadOlder={() => loadOlder(conversationId)}
      hasNewer={chat?.hasNewer ?? false}
      onLoadNewer={() => loadNewer(conversationId)}
      isTyping={isTyping}
      notice={<EndNotice isDemo={isDemo} otherUser={conversation?.otherUser} />}
      selectedIds={messaging.selectedIds}
      focusMessageId={messaging.focusMessageId}
      onLeave={on.onLeave}
    />
  );
}

const NO_MESSAGES: MessageRecord[] = [];

async function showQuoted(conversationId: string, messageId: string): Promise<void> {
  const { jumpTo, clearFocus } = useMessagesStore.getState();
  if (!(await jumpTo(conversationId, messageId))) return;
  setTimeout(() => {
    const { chats } = useMessagesStore.getState();
    // Otherwise the person has already jumped to another message.
    if (chats[conversationId]?.focusMessageId === messageId) clearFocus(conversationId);
  }, QUOTE_FOCUS_MS);
}
