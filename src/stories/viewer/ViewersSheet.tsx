/*
 * Loads the viewers of one story and lists them with the time of day at which each of them viewed
 * it. Until the list is there, the title is a general one, and afterwards it contains the number
 * of viewers. An error takes precedence over the notice for an empty list.
 */
import dayjs from 'dayjs';
import { Text } from 'react-native';
import { friendlyError } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Sheet } from '@/ui/Sheet';
import { useLoaded } from '@/ui/useLoaded';
import { storyRepository } from '../storyRepository';
import { SheetPeople } from './SheetPeople';

/** Shows who has viewed one of the person's own stories, and when. */
export function ViewersSheet({ storyId, onClose }: { storyId: string; onClose: () => void }) {
  const t = useT();
  const { c, f } = useTheme();
  const { value: people, error } = useLoaded(storyId, storyRepository.viewers) ?? {};
  // Undefined while loading, so that nobody reads that there are no views before this is known.
  const nobody = people?.length === 0 ? t('stories.noViews') : undefined;
  // Viewers with an empty name get a substitute in a copy of their entry, and the loaded list
  // stays unchanged.
  return (
    <Sheet
      visible
      onClose={onClose}
      title={people ? t('stories.viewedBy', { count: people.length }) : t('stories.viewers')}
    >
      <SheetPeople
        people={people?.map((one) => ({
          ...one,
          displayName: one.displayName || t('stories.unknown'),
        }))}
        notice={error ? friendlyError(error, t('stories.viewersFailed')) : nobody}
        maxHeight={360}
        right={({ viewedAt }) => (
          <Text style={{ fontFamily: f.mono, fontSize: 13, color: c.muted }}>
            {dayjs(viewedAt).format('HH:mm')}
          </Text>
        )}
      />
    </Sheet>
  );
}
