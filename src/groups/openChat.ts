import { router } from 'expo-router';
import { useChatsStore } from '@/messages/list/chatsStore';

/** After the person has come into a chat or left one. Never fails. */
export const reloadChatList = (): Promise<void> => useChatsStore.getState().load({ sync: false });

/** Not "push": with a double press the chat would lie on itself. */
export const openChat = (id: string, how: 'navigate' | 'replace' = 'navigate'): void =>
  router[how]({ pathname: '/chat/[id]', params: { id } });

/** One that the list of chats does not have yet. */
export async function openNewChat(id: string, how?: 'navigate' | 'replace'): Promise<void> {
  await reloadChatList();
  openChat(id, how);
}
