import { useEffect, useState } from 'react';
import { onSignedOut } from '@/core/auth/signOutSteps';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { useShownMessage } from './useConversation';

/** Like the draft, they outlive the chat's screen, which is built anew when a tablet is turned. */
const idsByConversation = {
  reply: new Map<string, string | null>(),
  edit: new Map<string, string | null>(),
};
onSignedOut(() => {
  for (const ids of Object.values(idsByConversation)) ids.clear();
});

export const holdsMessageIn = (conversationId: string): boolean =>
  Object.values(idsByConversation).some((ids) => ids.get(conversationId));

/**
 * The message that is being answered or edited, until it is deleted or disappears.
 * @param mayResume asked of the one that an earlier screen has left
 */
export function useHeldMessage(
  purpose: keyof typeof idsByConversation,
  conversationId: string,
  mayResume?: (message?: MessageRecord) => boolean,
) {
  const ids = idsByConversation[purpose];
  const [earlierId] = useState(() => {
    const id = ids.get(conversationId) ?? null;
    const shown = useMessagesStore.getState().chats[conversationId]?.messages;
    return mayResume?.(shown?.find((message) => message.id === id)) === false ? null : id;
  });
  // Held here, since a search can lead to a part of the chat that does not hold it.
  const [chosen, choose] = useState<MessageRecord | null | undefined>();
  const id = chosen === undefined ? earlierId : (chosen?.id ?? null);
  const isFarBack = useMessagesStore(({ chats }) => chats[conversationId]?.hasNewer);
  const message = useShownMessage(conversationId, id) ?? ((isFarBack && chosen) || null);
  useEffect(() => void ids.set(conversationId, id), [ids, conversationId, id]);

  return {
    message: message?.revokedAt ? null : message,
    hold: (next: MessageRecord | null) => choose(next),
    /** Unless the person has chosen another message meanwhile. */
    release: () => choose((now) => (now && now.id !== id ? now : null)),
  };
}
