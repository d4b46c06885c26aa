import { router } from 'expo-router';
import { useState } from 'react';
import { placeCall } from '@/calls/placeCall';
import type { CallType } from '@/calls/rules/callRecord';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { t } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { notify } from '@/ui/dialogs';
import { useLayout } from '@/ui/useLayout';

/** Opens the chat with a person, or calls them in it. Creates the chat if there is none. */
export function useStartChat() {
  const { isWide } = useLayout();
  /** Id of the person whose chat is being created. */
  const [startingWith, setStartingWith] = useState<string | null>(null);

  async function inChatWith(id: string, act: (conversationId: string) => void) {
    setStartingWith(id);
    try {
      const conversationId = findChat(id) ?? (await createChat(id));
      if (conversationId) act(conversationId);
    } catch (error) {
      notify(t('contacts.startFailed'), friendlyError(error));
    } finally {
      setStartingWith(null);
    }
  }

  const startChat = (person: Pick<UserSummary, 'id'>) =>
    inChatWith(person.id, (id) =>
      // Open the chat list with the chat directly. Through the chat's own address, slow browsers
      // lose the way back.
      isWide
        ? router.navigate({ pathname: '/(tabs)/chats', params: { open: id } })
        : router.navigate({ pathname: '/chat/[id]', params: { id } }),
    );

  const startCall = ({ id: peerId, displayName: peerName }: UserSummary, callType: CallType) =>
    inChatWith(peerId, (conversationId) =>
      placeCall({ conversationId, peerId, peerName, callType }),
    );

  return { startChat, startCall, startingWith };
}

const findChat = (userId: string): string | undefined =>
  useChatsStore.getState().conversations.find(({ otherUser }) => otherUser?.id === userId)?.id;

async function createChat(userId: string): Promise<string | undefined> {
  if (useAuthStore.getState().isDemo) {
    notify(t('contacts.demoTitle'), t('contacts.demoBody'));
    return;
  }
  return conversationRepository.createDirectConversation(userId);
}
