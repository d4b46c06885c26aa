/*
 * Draws the card for the person's own stories, which has two forms that both hang on whether
 * `mine` holds a story. With stories, it plays them and shows how many there are, the time left
 * and the views. Without, it shows the add sign and a hint, and a tap starts a new story.
 */
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';
import { useNow } from '@/ui/useNow';
import { StoryRing } from '../StoryRing';
import { useStoriesStore } from '../storiesStore';
import type { StoryRecord } from '../storyRecord';
import { storyTimeLeft } from '../storyTexts';
import { composeStory, playStoriesOf } from './useStoryTray';

/** @param mine The person's own stories, oldest first. */
export function OwnStoryCard({ mine }: { mine: StoryRecord[] }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const now = useNow();
  const ownName = useAuthStore(({ user }) => user?.displayName);
  const userId = useAuthStore(({ user }) => user?.id ?? '');
  const viewCounts = useStoriesStore((state) => state.viewCounts);
  // `mine` has to be sorted oldest first, as `myStories` returns it, or the time left would belong
  // to another story. For an empty list this is undefined, which is what switches the card to its
  // empty form.
  const newest = mine.at(-1);
  // Adds up the counts story by story. A story without an entry yet counts as 0, so counts of 3,
  // none and 2 give 5, and an empty list gives 0.
  const views = mine.reduce((sum, { id }) => sum + (viewCounts[id] ?? 0), 0);

  return (
    <Pressy
      aria-label={t('stories.mine')}
      onPress={() => (newest ? playStoriesOf(userId) : composeStory())}
      scaleTo={0.985}
      style={styles.card}
    >
      <StoryRing
        userId={userId}
        name={ownName || t('common.you')}
        size={58}
        state={newest ? 'seen' : 'none'}
        showAdd={!newest}
        cutout={c.panel}
      />
      <View style={styles.texts}>
        <Text style={styles.title}>{t('stories.mine')}</Text>
        <Text numberOfLines={1} style={styles.caption}>
          {newest
            ? `${t('stories.updates', { count: mine.length })} · ${storyTimeLeft(t, newest.expiresAt, now)}`
            : t('stories.addHint')}
        </Text>
      </View>
      {newest && (
        <View style={styles.views}>
          <Icon name="eye" size={17} color={c.muted} />
          <Text style={styles.count}>{views}</Text>
        </View>
      )}
    </Pressy>
  );
}

const useStyles = makeStyles((c, type) => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    padding: 14,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: type.name,
  caption: type.caption,
  views: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  count: type.label,
}));
