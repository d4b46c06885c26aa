/*
 * Draws what lies along the upper edge of a story: the progress bars, and below them the author, a
 * line of facts and the buttons. Neither component keeps playback state. The bars get their fill
 * levels and the header gets `paused` from outside, and the header reports back through `onCover`
 * and `onClose`. Only the mute state and the current time are read here.
 */
import { StyleSheet, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { useNow } from '@/ui/useNow';
import { confirmToggleMute } from '../confirmToggleMute';
import { StoryRing } from '../StoryRing';
import { useStoriesStore } from '../storiesStore';
import type { StoryRecord } from '../storyRecord';
import { storyAge, storyTimeLeft } from '../storyTexts';
import { FAINT_INK, INK, LINE } from './stageColours';

/** One bar for each story of the author. */
export function StoryProgressBars({ fills }: { fills: number[] }) {
  // Each fill is a share from 0 to 1, rounded to a tenth of a percent: 0.3333 becomes 333 and then
  // 33.3%.
  return (
    <View style={bars.row}>
      {fills.map((fill, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: their order is all there is.
        <View key={index} style={bars.track}>
          <View style={[bars.fill, { width: `${Math.round(fill * 1000) / 10}%` }]} />
        </View>
      ))}
    </View>
  );
}

interface StoryHeaderProps {
  story: StoryRecord;
  /**
   * Only adds a word to the facts. The header itself stops nothing.
   */
  paused: boolean;
  /** Called when a dialog opens over the story, and when it closes. */
  onCover: (isCovered: boolean) => void;
  onClose: () => void;
}

export function StoryHeader({ story, paused, onCover, onClose }: StoryHeaderProps) {
  const t = useT();
  const styles = useStyles();
  const now = useNow();
  const { authorId, isOwn } = story;
  // Selecting the boolean instead of the whole list means that muting another author does not
  // render this header again.
  const muted = useStoriesStore(({ privacy }) => privacy.mutedUserIds.includes(authorId));
  // `||` also replaces an empty name, which `??` would keep.
  const displayName = story.authorName || t('stories.unknown');
  // Entries that do not apply are `false` and are filtered out before joining, so no separator is
  // left over. Someone else's running story shows only its age.
  const facts = [
    storyAge(t, story.createdAt, now),
    isOwn && storyTimeLeft(t, story.expiresAt, now),
    paused && t('stories.paused'),
  ];

  async function toggleMute() {
    // The story has to stop before the dialog appears, otherwise it could move on to another
    // author while the person is still deciding. It continues after the dialog has been answered.
    onCover(true);
    await confirmToggleMute({ userId: authorId, displayName, muted });
    onCover(false);
  }

  return (
    <View style={styles.header}>
      <View style={styles.author}>
        <StoryRing userId={authorId} name={displayName} size={36} state="none" />
        <View style={styles.texts}>
          <Text role="heading" numberOfLines={1} style={styles.name}>
            {isOwn ? t('stories.mine') : displayName}
          </Text>
          <Text numberOfLines={1} style={styles.facts}>
            {facts.filter(Boolean).join(' · ')}
          </Text>
        </View>
      </View>
      {!isOwn && (
        <IconButton
          icon={muted ? 'speakerOff' : 'more'}
          label={t(muted ? 'stories.unmuteStories' : 'stories.muteStories')}
          variant="glass"
          size={38}
          onPress={toggleMute}
        />
      )}
      <IconButton
        icon="close"
        label={t('common.close')}
        variant="glass"
        size={38}
        onPress={onClose}
      />
    </View>
  );
}

/**
 * The bars take no touches, so a tap on them reaches whatever lies below.
 */
const bars = StyleSheet.create({
  row: { flexDirection: 'row', gap: 3, pointerEvents: 'none' },
  track: { flex: 1, height: 3, borderRadius: 2, overflow: 'hidden', backgroundColor: LINE },
  fill: { height: '100%', backgroundColor: INK },
});

/**
 * With `box-none` the row itself lets touches through while its buttons still take them. The
 * author block lets them through completely.
 */
const useStyles = makeStyles((_c, type) => ({
  header: { flexDirection: 'row', alignItems: 'center', gap: 8, pointerEvents: 'box-none' },
  author: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 10, pointerEvents: 'none' },
  texts: { flex: 1, minWidth: 0 },
  name: { ...type.name, fontSize: 15, color: INK },
  facts: { ...type.caption, color: FAINT_INK },
}));
