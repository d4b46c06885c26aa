import { useEffect } from 'react';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useChatsStore } from '@/messages/list/chatsStore';
import { knownPeople } from './people';

/**
 * Returns the people of all direct chats. Loads the chats if the app was opened on another screen
 * than the chat list.
 */
export function useKnownPeople(): UserSummary[] {
  useEffect(() => {
    const { isLoading, load } = useChatsStore.getState();
    if (isLoading) void load({ sync: false });
  }, []);
  return knownPeople(useChatsStore((state) => state.conversations));
}
