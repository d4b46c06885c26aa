import { useState } from 'react';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useMessagesStore } from '@/messages/openChat/openChatStore';

/** The message that the person is answering, until it is deleted or disappears. */
export function useReplyTo(conversationId: string) {
  const [chosen, choose] = useState<MessageRecord | null>(null);
  const replyTo = useMessagesStore(({ chats }) => {
    const chat = chosen && chats[conversationId];
    // After a jump far back it is only out of sight.
    const shown = chat?.messages.find(({ id }) => id === chosen?.id) ?? (chat?.hasNewer && chosen);
    return shown && !shown.revokedAt ? shown : null;
  });
  return [replyTo, choose] as const;
}
