import { useEffect } from 'react';
import { knownPeople } from '@/contacts/people';
import { useAuthStore } from '@/core/auth/authStore';
import { useChatsStore } from '@/messages/list/chatsStore';
import { useStoriesStore } from '../storiesStore';
import type { StoryContact } from './audienceRules';

export function useStoryContacts(): StoryContact[] {
  useEffect(() => {
    const { conversations, load } = useChatsStore.getState();
    if (conversations.length === 0) void load({ sync: false });
  }, []);
  return knownPeople(useChatsStore((state) => state.conversations));
}

/** For screens that say whom the next story reaches: that may have changed on another device. */
export function useStoryAudience() {
  useEffect(() => void useStoriesStore.getState().refreshPrivacy(), []);
  const contacts = useStoryContacts();
  return {
    contacts,
    contactIds: contacts.map(({ id }) => id),
    privacy: useStoriesStore((state) => state.privacy),
    ownUserId: useAuthStore(({ user }) => user?.id ?? ''),
  };
}
