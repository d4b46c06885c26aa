import { router } from 'expo-router';
import { useChatsStore } from '@/messages/list/chatsStore';

/** Called after the person has joined or left a chat. Never throws. */
export const reloadChatList = (): Promise<void> => useChatsStore.getState().load({ sync: false });

/** Not "push", because a double tap would open the chat twice. */
export const openChat = (id: string, how: 'navigate' | 'replace' = 'navigate'): void =>
  router[how]({ pathname: '/chat/[id]', params: { id } });

/** Opens a chat that is not in the chat list yet. */
export async function openNewChat(id: string, how?: 'navigate' | 'replace'): Promise<void> {
  await reloadChatList();
  openChat(id, how);
}
