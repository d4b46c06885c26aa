/*
 * Shows a forum as a toolbar, a row of tag filters and a list of post cards. The threads come from
 * the store, `shownPosts` narrows and orders them by the tag and order held in local state, and
 * each card opens its thread through `onOpenThread`. The sheet for a new post ends in the same
 * callback, so a fresh post opens straight away.
 */
import { LegendList } from '@legendapp/list/react-native';
import { use, useState } from 'react';
import { View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { ScrollArea } from '@/ui/ScrollArea';
import { useNow } from '@/ui/useNow';
import { ChannelHeader } from '../channel/ChannelHeader';
import type { ChannelViewProps } from '../channel/channelViewProps';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { EmptyState } from '../kit/EmptyState';
import { spacesStyles } from '../kit/tokens';
import type { SpaceChannel } from '../model/channel';
import { has, P } from '../model/permissions';
import { useChannelPerms, useThreads } from '../state/selectors';
import { NewPostSheet } from './NewPostSheet';
import { PostCard } from './PostCard';
import { type PostOrder, shownPosts, tagTitle } from './postRules';

/** Limits the requests, because each preview needs one. */
const MOST_PREVIEWS = 25;

/** The posts of a forum. It has no messages itself, and each post is a thread. */
export function ForumView({ channel, ...props }: ChannelViewProps & { channel: SpaceChannel }) {
  const { spaceId, channelId, onBack, onOpenThread } = props;
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  // One clock for all cards, so their relative times agree with each other.
  const now = useNow();
  // Reads the context directly, so that a missing provider gives 0 instead of the error that
  // `useSafeAreaInsets` would throw.
  const insetBelow = use(SafeAreaInsetsContext)?.bottom ?? 0;
  const mayPost = has(useChannelPerms(spaceId, channelId), P.SEND_MESSAGES);
  const threads = useThreads(spaceId, channelId);
  // At most one tag filters at a time. Pressing another chip replaces it, and pressing the chosen
  // one sets null, which shows all posts.
  const [tagId, setTagId] = useState<string | null>(null);
  const [order, setOrder] = useState<PostOrder>('activity');
  // The sheet stays mounted while this is false, which is how its draft survives closing.
  const [isWriting, setWriting] = useState(false);

  const { tags = [] } = channel;
  // `threads` itself must keep its order, because `renderItem` below reads each post's rank from
  // it.
  const posts = shownPosts(threads, tagId, order);
  // The rank is taken from `threads`, not from the shown posts, so changing the filter or order
  // never lets further posts fetch. Ranks 0 to 24 may fetch, and a post at rank 30 may not, even
  // if a filter puts it first. The list also gets this function as `extraData`, so that rows are
  // drawn again when `now` or the tags change while the posts stay the same.
  const renderItem = ({ item }: { item: SpaceChannel }) => (
    <View style={styles.column}>
      <PostCard
        post={item}
        tags={tags}
        now={now}
        fetchesPreview={threads.indexOf(item) < MOST_PREVIEWS}
        onOpen={onOpenThread}
      />
    </View>
  );
  // Names the current order, not the one that a press would switch to.
  const orderName = t(order === 'activity' ? 'spaces.forum.recent' : 'spaces.forum.date');

  return (
    <View style={styles.forum}>
      <ChannelHeader spaceId={spaceId} channel={channel} onBack={onBack} />
      <View style={[styles.column, styles.toolbar]}>
        <Button
          small
          icon="add"
          title={t('spaces.forum.newPost')}
          disabled={!mayPost}
          onPress={() => setWriting(true)}
        />
        <Button
          small
          kind="ghost"
          icon="swap-vertical-outline"
          aria-label={`${tx('Change sort')}, ${orderName}`}
          title={orderName}
          onPress={() => setOrder(order === 'activity' ? 'created' : 'activity')}
          style={styles.shrinking}
        />
      </View>
      {tags.length > 0 && (
        <View style={styles.column}>
          <ScrollArea
            horizontal
            showsHorizontalScrollIndicator={false}
            contentContainerStyle={styles.tags}
          >
            {tags.map((tag) => (
              <Chip
                key={tag.id}
                role="checkbox"
                aria-label={t('spaces.forum.filter', { name: tag.name })}
                label={tagTitle(tag)}
                chosen={tag.id === tagId}
                onPress={() => setTagId(tag.id === tagId ? null : tag.id)}
              />
            ))}
          </ScrollArea>
        </View>
      )}
      {posts.length > 0 ? (
        <LegendList
          data={posts}
          keyExtractor={({ id }) => id}
          renderItem={renderItem}
          extraData={renderItem}
          estimatedItemSize={130}
          showsVerticalScrollIndicator={false}
          contentContainerStyle={{ paddingBottom: insetBelow + 8 }}
          style={styles.fill}
        />
      ) : (
        <EmptyState
          icon="chatbubbles-outline"
          title={t('spaces.forum.empty')}
          text={channel.topic || t('spaces.forum.emptyText')}
        />
      )}
      <NewPostSheet
        visible={isWriting}
        forum={channel}
        onClose={() => setWriting(false)}
        onPosted={onOpenThread}
      />
    </View>
  );
}

/**
 * The toolbar, the tags and each row share `column`, which keeps their edges aligned on wide
 * screens.
 */
const useStyles = spacesStyles((S) => ({
  forum: { flex: 1, backgroundColor: S.bg2 },
  fill: { flex: 1 },
  column: {
    width: '100%',
    maxWidth: 900,
    paddingHorizontal: 12,
    paddingBottom: 10,
    alignSelf: 'center',
  },
  toolbar: { paddingTop: 12, flexDirection: 'row', justifyContent: 'space-between', gap: 8 },
  shrinking: { flexShrink: 1 },
  tags: { gap: 6 },
}));
