/*
 * Draws one author's row in the stories list: ring, name, and the age and a short preview of their
 * newest story. The group comes from `useStoryTray` with its order and fallback name settled, so
 * the row adds no state of its own. A tap goes to the player through `playStoriesOf`, and a long
 * press hands the whole group to `confirmToggleMute`.
 */
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { NameRow } from '@/ui/list/NameRow';
import { Rise } from '@/ui/motion/Rise';
import { useNow } from '@/ui/useNow';
import { confirmToggleMute } from '../confirmToggleMute';
import { StoryRing } from '../StoryRing';
import { storyAge, storyPreviewText } from '../storyTexts';
import type { StoryGroup } from './trayRules';
import { playStoriesOf } from './useStoryTray';

const PREVIEW_LENGTH = 40;

/** A row with an author and their newest story. */
export function GroupRow({ group, index }: { group: StoryGroup; index: number }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const now = useNow();
  // `hasUnseen` and `muted` are independent. A muted author with a new story is listed among the
  // muted, with a greyed name, but still gets the unseen ring and the dot.
  const { userId, displayName, latest, hasUnseen, muted } = group;
  const preview = storyPreviewText(t, latest.payload, PREVIEW_LENGTH);
  return (
    <Rise index={index}>
      <NameRow
        picture={
          <StoryRing
            userId={userId}
            name={displayName}
            state={hasUnseen ? 'unseen' : 'seen'}
            muted={muted}
          />
        }
        name={displayName}
        nameColor={muted ? c.muted : undefined}
        detail={`${storyAge(t, latest.createdAt, now)} · ${preview}`}
        right={hasUnseen && <View style={styles.dot} />}
        onPress={() => playStoriesOf(userId)}
        onLongPress={() => confirmToggleMute(group)}
      />
    </Rise>
  );
}

const useStyles = makeStyles((c) => ({
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: c.accent },
}));
