import { useEffect } from 'react';
import { useKnownPeople } from '@/contacts/useKnownPeople';
import { useAuthStore } from '@/core/auth/authStore';
import { useLoaded } from '@/ui/useLoaded';
import { useStoriesStore } from '../storiesStore';
import { storyRepository } from '../storyRepository';

/**
 * For screens that show who gets the next story. Reloads the settings, because they may have
 * changed on another device.
 */
export function useStoryAudience() {
  useEffect(() => void useStoriesStore.getState().refreshPrivacy(), []);
  const contacts = useKnownPeople();
  const isDemo = useAuthStore((state) => state.isDemo);
  const ids = contacts.map(({ id }) => id);
  const reachable = useLoaded(isDemo || ids.length === 0 ? null : ids.join(), () =>
    storyRepository.reachable(ids),
  )?.value;
  return {
    contacts,
    /**
     * Only for counting. If the backend can't be reached, all contacts count, because too many is
     * the safer guess.
     */
    contactIds: ids.filter((id) => reachable?.has(id) ?? true),
    privacy: useStoriesStore((state) => state.privacy),
    ownUserId: useAuthStore(({ user }) => user?.id ?? ''),
  };
}
