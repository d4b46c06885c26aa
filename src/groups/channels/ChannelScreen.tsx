/*
 * Shows one channel: its intro, its posts and, for admins, a composer and the sheets for managing
 * it. The outer component takes the id from the route, asks the store to open the channel while
 * the screen has focus, and renders a placeholder until useFeed returns a channel. From then on,
 * the inner component draws everything from that channel and its posts, so changes in the store
 * show up without another load. Watching starts once the channel is readable and, like the
 * clearing of notifications, is tied to the screen's focus.
 */
import { LegendList, type LegendListRef } from '@legendapp/list/react-native';
import { useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useCallback, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { UUID_RE } from '@/core/uuid';
import { useT } from '@/i18n/translate';
import { isAppVisible, onAppVisible } from '@/platform/system/cover';
import { dismissNotificationsOf } from '@/platform/system/notifications';
import { ActionSheet } from '@/ui/ActionSheet';
import { EmptyState } from '@/ui/EmptyState';
import { IconButton } from '@/ui/IconButton';
import { Banner } from '@/ui/list/Banner';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { PrimaryButton } from '@/ui/list/PrimaryButton';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Rise } from '@/ui/motion/Rise';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { orTell } from '@/ui/orTell';
import { Page } from '@/ui/Page';
import { Pill } from '@/ui/Pill';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { atName, facts } from '../facts';
import { Hero } from '../Hero';
import { PlaceholderScreen } from '../PlaceholderScreen';
import { AdminsSheet } from './AdminsSheet';
import type { ChannelPost, ChannelSummary } from './channelModel';
import {
  type ChannelSheet,
  channelOptions,
  leaveChannelScreen,
  postOptions,
} from './channelOptions';
import { useChannelsStore, useFeed } from './channelsStore';
import { followersText } from './channelTexts';
import { EditChannelSheet } from './EditChannelSheet';
import { PostCard } from './PostCard';
import { PostComposer } from './PostComposer';
import { watchChannel } from './watchChannel';

export function ChannelScreen() {
  const t = useT();
  const { id } = useLocalSearchParams<'/channels/[id]'>();
  const isDemo = useAuthStore((state) => state.isDemo);
  // An undefined channel is still loading, while null means that there is none to show. The reason
  // below depends on this difference.
  const { channel, posts, isDeleted } = useFeed(id);
  const [error, setError] = useState<string>();
  // A boolean rather than the channel itself, because the watching effect depends on it. A new
  // follower count, for example, would otherwise end the watching and start it again.
  const isReadable = !!channel;
  // The id comes from a link, which may have been cut off.
  const isMalformed = !UUID_RE.test(id);

  // Runs on each return to the screen, not just on the first visit, so a channel that failed to
  // open gets another try.
  useFocusEffect(
    useCallback(() => {
      if (isDemo || isMalformed) return;
      // Removes the message of an earlier try. Without a reason, the placeholder shows its spinner
      // again.
      setError(undefined);
      useChannelsStore
        .getState()
        .open(id)
        .catch((failure) => setError(friendlyError(failure)));
    }, [id, isDemo, isMalformed]),
  );
  // The function that watchChannel returns is the cleanup, which runs when the screen loses focus,
  // the id changes or the channel stops being readable.
  useFocusEffect(useCallback(() => (isReadable ? watchChannel(id) : undefined), [id, isReadable]));
  useFocusEffect(
    useCallback(() => {
      // The screen can have focus while the app itself is hidden. Notifications must then stay,
      // because the person hasn't seen the posts.
      const dismiss = () => {
        if (isAppVisible()) void dismissNotificationsOf([id]);
      };
      // Once for notifications that exist now, then again whenever the app becomes visible with
      // this screen in focus.
      dismiss();
      const end = onAppVisible(dismiss);
      return () => {
        end();
        // Posts that arrived while the screen was open have notifications, too.
        dismiss();
      };
    }, [id]),
  );

  // The key remounts everything when the route switches to another channel. An open sheet, a
  // chosen post or the scroll state of the old channel would otherwise carry over.
  if (channel) return <Channel key={id} channel={channel} posts={posts} />;
  // The first match wins: demo mode, then deleted, then missing, then the load error. While a
  // valid channel loads, all four are falsy, so the reason is undefined and the spinner shows.
  const reason =
    (isDemo && t('channels.demo')) ||
    (isDeleted && t('channels.deleted')) ||
    ((channel === null || isMalformed) && t('channels.missing')) ||
    error;
  return (
    <PlaceholderScreen title={t('channels.channel')} reason={reason} onBack={leaveChannelScreen} />
  );
}

/** Approximate height of the intro above the newest post. */
const INTRO_HEIGHT = 400;

function Channel({ channel, posts }: { channel: ChannelSummary; posts: ChannelPost[] }) {
  const t = useT();
  const { scroll } = useGroupStyles();
  const isEntering = useIsEntering();
  const loadOlder = useChannelsStore((state) => state.loadOlder);
  // Holds one value, so the options, the edit sheet and the admins sheet can't be open together.
  // Null closes them all.
  const [sheet, setSheet] = useState<ChannelSheet | null>(null);
  // The post whose options are open. It is separate from the sheet state because it has to carry
  // the post itself.
  const [chosen, setChosen] = useState<ChannelPost | null>(null);
  const list = useRef<LegendListRef>(null);
  // True once the list is scrolled more than INTRO_HEIGHT down: false at 400, true at 401. Scroll
  // events that stay on one side of the limit set the same value and so change nothing.
  const [isReading, setReading] = useState(false);
  // An empty myRole means that the person is no admin. The edit and admins sheets check it as well
  // as the sheet state, so they disappear if the role is lost while one is open.
  const { id, name, handle, followerCount, visibility, myRole } = channel;
  const closeSheet = () => setSheet(null);

  // The index is capped at 6, so post 30 enters together with post 6 instead of long after it. The
  // function is also the list's extraData, which makes rows that are already shown render again
  // when myRole changes.
  const renderItem = ({ item, index }: { item: ChannelPost; index: number }) => (
    <Rise index={Math.min(index, 6)} enters={isEntering}>
      <PostCard post={item} onOptions={myRole ? setChosen : undefined} />
    </Rise>
  );

  return (
    <Page>
      <ScreenHeader
        title={name}
        subtitle={facts(
          atName(handle),
          followersText(t, followerCount),
          visibility === 'private' && t('channels.privateShort'),
        )}
        onBack={leaveChannelScreen}
        right={
          <IconButton
            icon="more"
            label={t('channels.options')}
            onPress={() => setSheet('options')}
          />
        }
      />
      <LegendList
        recycleItems={false}
        ref={list}
        data={posts}
        // New posts are added at the top. Keep the position while the person reads further down.
        maintainVisibleContentPosition={{ data: isReading }}
        onScroll={({ nativeEvent }) => setReading(nativeEvent.contentOffset.y > INTRO_HEIGHT)}
        keyExtractor={(post) => post.id}
        renderItem={renderItem}
        extraData={renderItem}
        estimatedItemSize={140}
        // After a failure, the list retries when its end comes into view again.
        onEndReached={() => loadOlder(id).catch(() => {})}
        onEndReachedThreshold={0.4}
        {...TAPS_PAST_KEYBOARD}
        showsVerticalScrollIndicator={false}
        ListHeaderComponent={<ChannelIntro channel={channel} />}
        ListEmptyComponent={
          <EmptyState
            icon="megaphone"
            title={t('channels.noUpdates')}
            body={t(myRole ? 'channels.noUpdatesAdmin' : 'channels.noUpdatesBody')}
          />
        }
        contentContainerStyle={[scroll, styles.column]}
        style={styles.list}
      />
      {myRole && (
        <PostComposer
          channelId={id}
          onPosting={() => list.current?.scrollToOffset({ offset: 0, animated: false })}
        />
      )}

      <ActionSheet
        visible={sheet === 'options'}
        title={name}
        options={channelOptions(t, channel, setSheet)}
        onClose={closeSheet}
      />
      <ActionSheet
        visible={!!chosen}
        title={t('channels.update')}
        options={chosen ? postOptions(t, chosen) : []}
        onClose={() => setChosen(null)}
      />
      {myRole && sheet === 'edit' && <EditChannelSheet channel={channel} onClose={closeSheet} />}
      {myRole && sheet === 'admins' && (
        <AdminsSheet channelId={id} isOwner={myRole === 'owner'} onClose={closeSheet} />
      )}
    </Page>
  );
}

/**
 * Scrolls with the posts as the list's header. The follow button depends on the channel from the
 * store, not on local state, so it goes away when the store marks the channel as followed.
 */
function ChannelIntro({ channel }: { channel: ChannelSummary }) {
  const t = useT();
  const follow = useChannelsStore((state) => state.follow);
  const { id, name, description, avatarData, followerCount, muted, isFollowing } = channel;
  return (
    <View>
      <Hero
        avatar={<EntityAvatar name={name} dataUri={avatarData} size={88} icon="megaphone" />}
        name={name}
        description={description}
      >
        <Pill icon="users" label={followersText(t, followerCount)} />
        {muted && <Pill icon="bellOff" tone="brass" label={t('channels.muted')} />}
      </Hero>
      {!isFollowing && (
        <PrimaryButton
          label={t('channels.follow')}
          icon="plus"
          onPress={() => orTell('channels.followFailed', follow(id))}
        />
      )}
      <Banner icon="info" tone="warning" text={t('channels.notice')} />
    </View>
  );
}

/**
 * The list takes the height that the header and the composer leave. The column limit keeps lines
 * of text readable on wide screens.
 */
const styles = StyleSheet.create({ list: { flex: 1 }, column: { maxWidth: 680 } });
