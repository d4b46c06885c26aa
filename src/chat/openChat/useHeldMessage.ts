import { useEffect, useState } from 'react';
import { onSignedOut } from '@/core/auth/signOutSteps';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { useShownMessage } from './useConversation';

/**
 * Ids of the messages that are being answered and edited, by conversation. Like the draft, they are
 * kept after the chat's screen closes, because turning a tablet creates the screen again.
 */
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
 *
 * @param mayResume decides whether to continue with the message from an earlier screen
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
  // The message itself is kept, because a search can load a part of the chat without it.
  const [chosen, choose] = useState<MessageRecord | null | undefined>();
  const id = chosen === undefined ? earlierId : (chosen?.id ?? null);
  const isFarBack = useMessagesStore(({ chats }) => chats[conversationId]?.hasNewer);
  const message = useShownMessage(conversationId, id) ?? ((isFarBack && chosen) || null);
  useEffect(() => void ids.set(conversationId, id), [ids, conversationId, id]);

  return {
    message: message?.revokedAt ? null : message,
    hold: (next: MessageRecord | null) => choose(next),
    /** Ends the reply or edit, unless the person has chosen another message since. */
    release: () => choose((now) => (now && now.id !== id ? now : null)),
  };
}
