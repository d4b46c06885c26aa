import { useEffect, useState } from 'react';
import { onSignedOut } from '@/core/auth/signOutSteps';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { useShownMessage } from './useConversation';

/** Like the draft, it outlives the chat's screen, which is built anew when a tablet is turned. */
const replyIdByConversation = new Map<string, string | null>();
onSignedOut(() => replyIdByConversation.clear());

export const isReplyingIn = (conversationId: string): boolean =>
  Boolean(replyIdByConversation.get(conversationId));

/** The message that is being answered, until it is deleted or disappears. */
export function useReplyTo(conversationId: string) {
  const [earlierId] = useState(() => replyIdByConversation.get(conversationId) ?? null);
  // Held here, since a search can lead to a part of the chat that does not hold it.
  const [chosen, choose] = useState<MessageRecord | null | undefined>();
  const id = chosen === undefined ? earlierId : (chosen?.id ?? null);
  const isFarBack = useMessagesStore(({ chats }) => chats[conversationId]?.hasNewer);
  const message = useShownMessage(conversationId, id) ?? ((isFarBack && chosen) || null);
  useEffect(() => void replyIdByConversation.set(conversationId, id), [conversationId, id]);

  return {
    replyTo: message?.revokedAt ? null : message,
    setReplyTo: (next: MessageRecord | null) => choose(next),
    /** Unless the person has begun to answer another message meanwhile. */
    endReply: () => choose((now) => (now && now.id !== id ? now : null)),
  };
}
