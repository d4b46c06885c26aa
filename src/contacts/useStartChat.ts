import { router } from 'expo-router';
import { useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { t } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { notify } from '@/ui/dialogs';

/** Opens the chat with somebody, which may have to be created. */
export function useStartChat() {
  /** Whose chat is being created. */
  const [startingWith, setStartingWith] = useState<string | null>(null);

  async function startChat({ id }: Pick<UserSummary, 'id'>) {
    setStartingWith(id);
    try {
      const conversationId = findChat(id) ?? (await createChat(id));
      if (conversationId) router.push({ pathname: '/chat/[id]', params: { id: conversationId } });
    } catch (error) {
      notify(t('contacts.startFailed'), friendlyError(error));
    } finally {
      setStartingWith(null);
    }
  }

  return { startChat, startingWith };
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
