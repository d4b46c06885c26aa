import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Rise } from '@/ui/motion/Rise';
import { Pressy } from '@/ui/Pressy';
import { useNow } from '@/ui/useNow';
import { confirmToggleMute } from '../confirmToggleMute';
import { StoryRing } from '../StoryRing';
import { storyAge, storyPreviewText } from '../storyTexts';
import type { StoryGroup } from './trayRules';
import { playStoriesOf } from './useStoryTray';

const PREVIEW_LENGTH = 40;
const LAST_DELAYED = 9;

/** An author, with their newest story. */
export function GroupRow({ group, index }: { group: StoryGroup; index: number }) {
  const t = useT();
  const styles = useStyles();
  const now = useNow();
  const { userId, displayName, latest, hasUnseen, muted } = group;
  const preview = storyPreviewText(t, latest.payload, PREVIEW_LENGTH);
  return (
    <Rise index={Math.min(index, LAST_DELAYED)}>
      <Pressy
        aria-label={displayName}
        onPress={() => playStoriesOf(userId)}
        onLongPress={() => confirmToggleMute(group)}
        scaleTo={0.985}
        hoverStyle={styles.hovered}
        style={styles.row}
      >
        <StoryRing
          userId={userId}
          name={displayName}
          state={hasUnseen ? 'unseen' : 'seen'}
          muted={muted}
        />
        <View style={styles.texts}>
          <Text numberOfLines={1} style={[styles.name, muted && styles.muted]}>
            {displayName}
          </Text>
          <Text numberOfLines={1} style={styles.caption}>
            {`${storyAge(t, latest.createdAt, now)} · ${preview}`}
          </Text>
        </View>
        {hasUnseen && <View style={styles.dot} />}
      </Pressy>
    </Rise>
  );
}

const useStyles = makeStyles((c, type) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    marginHorizontal: 8,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 16,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: type.name,
  muted: { color: c.muted },
  caption: type.caption,
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: c.accent },
}));
