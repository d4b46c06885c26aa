/*
 * Draws one post with its image, text, caption and reactions. Chips for existing reactions and the
 * picker that the smile button opens both end in the same function, which hands the post and the
 * emoji to the channels store. The card keeps no reactions of its own: counts and the highlighted
 * chip come from the post, so they change when a new post object is passed in. The one local state
 * is whether the picker is open.
 */
import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { longPress } from '@/ui/longPress';
import { Pop } from '@/ui/motion/Pop';
import { orTell } from '@/ui/orTell';
import { Pressy } from '@/ui/Pressy';
import { CHANNEL_REACTIONS, type ChannelPost, formatCount, sortedReactions } from './channelModel';
import { useChannelsStore } from './channelsStore';
import { postCaption } from './channelTexts';
import { PostImage } from './PostImage';

interface PostCardProps {
  post: ChannelPost;
  /** Opens the options of a post. Only admins have them. */
  onOptions?: (post: ChannelPost) => void;
}

/** Everybody who can read a post can react to it. */
export function PostCard({ post, onOptions }: PostCardProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const [isPicking, setPicking] = useState(false);
  // Stays undefined without onOptions. That one value switches off both the long press and the
  // "more" button. The text is selectable in just that case, because selecting also starts with a
  // long press and would compete with the options.
  const showOptions = onOptions && (() => onOptions(post));

  // A tap on the person's own reaction comes here, too. Nothing is decided about it at this point:
  // the store receives the whole post, including myReaction.
  function react(emoji: string) {
    // The picker closes at once, without waiting for the request. After a failure, it has to be
    // opened again.
    setPicking(false);
    void orTell('channels.reactFailed', useChannelsStore.getState().react(post, emoji));
  }

  // The card isn't one accessible element, since a screen reader would then merge its content and
  // the buttons inside couldn't be reached one by one. The negative tab index keeps the card
  // itself out of the keyboard order, while its buttons remain in it.
  return (
    <Pressable
      role="article"
      accessible={false}
      tabIndex={-1}
      {...longPress(showOptions)}
      style={styles.card}
    >
      {post.mediaPath && <PostImage key={post.mediaPath} path={post.mediaPath} />}
      {post.body && (
        <Text selectable={!onOptions} style={styles.body}>
          {post.body}
        </Text>
      )}
      <Text style={styles.caption}>{postCaption(t, post)}</Text>
      <View style={styles.line}>
        {sortedReactions(post.reactionCounts).map(({ emoji, count }) => (
          <Pressy
            key={emoji}
            aria-label={`${emoji} ${count}`}
            aria-pressed={emoji === post.myReaction}
            onPress={() => react(emoji)}
            hitSlop={5}
            style={[styles.chip, emoji === post.myReaction && styles.ownChip]}
          >
            <Text style={styles.count}>{`${emoji} ${formatCount(count)}`}</Text>
          </Pressy>
        ))}
        <IconButton
          icon="smile"
          size={34}
          iconSize={19}
          color={c.muted}
          label={t('channels.react')}
          onPress={() => setPicking(!isPicking)}
        />
        {showOptions && (
          <IconButton
            icon="more"
            size={34}
            color={c.muted}
            label={t('common.more')}
            onPress={showOptions}
            style={styles.last}
          />
        )}
      </View>
      {isPicking && (
        <Pop style={styles.picker}>
          {CHANNEL_REACTIONS.map((emoji) => (
            <Pressy
              key={emoji}
              aria-label={emoji}
              onPress={() => react(emoji)}
              scaleTo={0.85}
              hoverStyle={styles.hovered}
              style={styles.choice}
            >
              <Text allowFontScaling={false} style={styles.emoji}>
                {emoji}
              </Text>
            </Pressy>
          ))}
        </Pop>
      )}
    </Pressable>
  );
}

/**
 * Several sizes belong together. A chip is at least 34 high, like the icon buttons beside it, and
 * its radius of 17 gives round ends. With a hitSlop of 5 above and below, it can be tapped over 34
 * + 5 + 5 = 44, the same as a choice in the picker. The picker is 44 + 2 + 2 = 48 high, so its
 * radius of 24 is again half. The automatic left margin of "last" pushes the options button to the
 * far end of the line.
 */
const useStyles = makeStyles((c, type) => ({
  card: {
    gap: 8,
    marginHorizontal: 16,
    marginVertical: 6,
    padding: 14,
    paddingBottom: 10,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
    cursor: 'auto',
  },
  body: type.body,
  caption: type.caption,
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  last: { marginLeft: 'auto' },
  chip: {
    minHeight: 34,
    justifyContent: 'center',
    paddingHorizontal: 11,
    borderRadius: 17,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.raised,
  },
  ownChip: { borderColor: c.accentLine, backgroundColor: c.accentTint },
  count: { ...type.label, color: c.text },
  picker: {
    flexDirection: 'row',
    alignSelf: 'flex-start',
    padding: 2,
    borderRadius: 24,
    backgroundColor: c.raised,
  },
  choice: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 22,
  },
  hovered: { backgroundColor: c.tint },
  emoji: { fontSize: 24, color: c.text },
}));
