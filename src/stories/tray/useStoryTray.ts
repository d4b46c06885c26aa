/*
 * Turns the raw stories, seen marks and mutes in the store into what the tray and the stories
 * screen draw, and offers the two navigations that they share.
 */
import { router } from 'expo-router';
import { useT } from '@/i18n/translate';
import { useStoriesStore } from '../storiesStore';
import { myStories, storyGroups } from './trayRules';

/** The person's own stories, and the other authors in the order of the tray. */
export function useStoryTray() {
  const t = useT();
  const stories = useStoriesStore((state) => state.stories);
  const seen = useStoriesStore((state) => state.seen);
  const mutedUserIds = useStoriesStore(({ privacy }) => privacy.mutedUserIds);
  // `storyGroups` has no access to translations and leaves unknown names empty. The fallback is
  // filled in here, after sorting, so the components can use `displayName` as it is.
  const groups = storyGroups(stories, seen, mutedUserIds).map((group) => ({
    ...group,
    displayName: group.displayName || t('stories.unknown'),
  }));
  return { mine: myStories(stories), groups };
}

export const playStoriesOf = (userId: string): void =>
  router.navigate({ pathname: '/stories/[userId]', params: { userId } });

export const composeStory = (): void => router.navigate('/stories/new');
