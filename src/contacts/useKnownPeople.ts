import { useEffect } from 'react';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { useChatsStore } from '@/messages/list/chatsStore';
import { knownPeople } from './people';

/** Loads the chats where the app was opened at another screen than their list. */
export function useKnownPeople(): UserSummary[] {
  useEffect(() => {
    const { isLoading, load } = useChatsStore.getState();
    if (isLoading) void load({ sync: false });
  }, []);
  return knownPeople(useChatsStore((state) => state.conversations));
}
