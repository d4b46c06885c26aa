/*
 * Looks for the member among the loaded chats, has a chat created if there is none, and shows it
 * beside the chat list or as its own screen, depending on the width.
 */
import { router } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { t } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { useSpacesStore } from '../state/spacesStore';
import { useSpacesHome } from './spacesHomeStore';

/** Opens the chat with a member, and creates it if necessary. */
export async function messageUser(userId: string, isWide: boolean): Promise<void> {
  const { toast, users } = useSpacesStore.getState();
  const { isDemo } = useAuthStore.getState();
  const known = useChatsStore.getState().conversations.find(
    ({ otherUser }) =>
      otherUser &&
      // In the demo, contacts have other ids in spaces, so compare usernames.
      (isDemo ? otherUser.username === users[userId]?.username : otherUser.id === userId),
  );
  // The demo creates no chats, so explain this and open nothing.
  if (!known && isDemo) return toast(t('contacts.demoBody'), 'info');
  try {
    // Awaited inside the `try`, so that a failed creation ends in a toast and no chat is opened.
    const id = known?.id ?? (await conversationRepository.createDirectConversation(userId));
    // Not awaited, so the new chat opens without waiting for the reloaded list.
    if (!known) void useChatsStore.getState().load();
    if (isWide) useSpacesHome.getState().openHome(id);
    else router.navigate({ pathname: '/chat/[id]', params: { id } });
  } catch (error) {
    toast(
      error instanceof Error && error.message ? friendlyError(error) : t('spaces.dm.startFailed'),
    );
  }
}
