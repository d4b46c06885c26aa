/*
 * Lists channels under two tabs: the ones the person has, and a directory that can be searched.
 * Both lists live in the channels store, and the chosen tab decides which one is read, while
 * loading and searching only report failures back to this screen. In demo mode, the list component
 * isn't mounted at all, so none of its loading starts. Tapping a row opens the channel's own
 * screen by id.
 */
import { LegendList } from '@legendapp/list/react-native';
import { router } from 'expo-router';
import { useState } from 'react';
import { RefreshControl, StyleSheet, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Chip } from '@/ui/Chip';
import { EmptyState } from '@/ui/EmptyState';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { Banner } from '@/ui/list/Banner';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { Row } from '@/ui/list/Row';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { Rise } from '@/ui/motion/Rise';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { SearchField } from '@/ui/SearchField';
import { TAPS_PAST_KEYBOARD } from '@/ui/tapsPastKeyboard';
import { useFound } from '@/ui/useLoaded';
import { ButtonSpinner } from '../ButtonSpinner';
import { atName, facts } from '../facts';
import { failureOf, usePulledList } from '../usePulledList';
import type { ChannelSummary } from './channelModel';
import { useChannelsStore } from './channelsStore';
import { followersText } from './channelTexts';

const TYPING_PAUSE_MS = 250;

export function ChannelsScreen() {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  return (
    <Page>
      <ScreenHeader
        title={t('channels.title')}
        subtitle={t('channels.subtitle')}
        onBack={() => goBackOr('/(tabs)/chats')}
        right={
          !isDemo && (
            <IconButton
              icon="plus"
              variant="brass"
              label={t('channels.new')}
              onPress={() => router.navigate('/channels/new')}
            />
          )
        }
      />
      {isDemo ? (
        <EmptyState icon="megaphone" title={t('channels.title')} body={t('channels.demo')} />
      ) : (
        <ChannelList />
      )}
    </Page>
  );
}

/**
 * Both tabs share one list component. Switching therefore swaps the data and keeps the header, the
 * typed query and the pull state.
 */
function ChannelList() {
  const t = useT();
  const styles = useGroupStyles();
  const isEntering = useIsEntering();
  const [isDiscovering, setDiscovering] = useState(false);
  const [query, setQuery] = useState('');
  // Without a value, the list hasn't been loaded yet and the spinner shows. An empty array counts
  // as loaded and leads to the empty state instead.
  const channels = useChannelsStore((state) => (isDiscovering ? state.directory : state.mine));
  // Called in both tabs, because hooks can't be skipped between renders. Pulling is merely
  // disabled while discovering.
  const mine = usePulledList(useChannelsStore((state) => state.loadMine));
  // If a search fails, the channels that were found before stay.
  const { found, isSearching } = useFound(
    isDiscovering ? query : null,
    (text) => failureOf(useChannelsStore.getState().search(text)),
    TYPING_PAUSE_MS,
  );
  // The value of a finished search is its failure text, not the channels. Those arrive through the
  // store's directory.
  const failure = isDiscovering ? found?.value : mine.failure;

  // The index is capped at 10, so row 25 enters together with row 10 and a long list doesn't keep
  // people waiting. As extraData, the function also makes visible rows render again when the tab
  // changes, which the ticks need.
  const renderItem = ({ item, index }: { item: ChannelSummary; index: number }) => (
    <Rise index={Math.min(index, 10)} enters={isEntering}>
      <ChannelRow channel={item} isTicked={isDiscovering && item.isFollowing} />
    </Rise>
  );
  // Takes the place of the rows, so it appears only if the list is empty. A failure with channels
  // still on screen leaves them there and its text isn't shown. During a search, the spinner is
  // shown in its place, so that "none found" doesn't flash up before the answer.
  const nothing = failure ? (
    <EmptyState icon="megaphone" title={t('channels.title')} body={failure} />
  ) : (
    <EmptyState
      icon="megaphone"
      title={t(isDiscovering ? 'channels.noneFound' : 'channels.noneFollowing')}
      body={t(isDiscovering ? 'channels.noneFoundBody' : 'channels.noneFollowingBody')}
    />
  );

  return (
    <LegendList
      recycleItems={false}
      data={channels ?? []}
      keyExtractor={({ id }) => id}
      renderItem={renderItem}
      extraData={renderItem}
      estimatedItemSize={70}
      // Disabled in "Discover" instead of removed, because Android would then recreate the whole
      // list.
      refreshControl={<RefreshControl {...mine.pulling} enabled={!isDiscovering} />}
      {...TAPS_PAST_KEYBOARD}
      showsVerticalScrollIndicator={false}
      ListHeaderComponent={
        <View style={own.header}>
          <Banner icon="info" tone="warning" text={t('channels.notice')} />
          <Row
            icon="grid"
            label={t('communities.title')}
            sublabel={t('communities.subtitle')}
            onPress={() => router.navigate('/communities')}
          />
          <View style={[styles.field, own.tabs]}>
            <Chip
              label={t('channels.following')}
              active={!isDiscovering}
              onPress={() => setDiscovering(false)}
            />
            <Chip
              label={t('channels.discover')}
              active={isDiscovering}
              onPress={() => setDiscovering(true)}
            />
          </View>
          {isDiscovering && (
            <SearchField
              value={query}
              onChangeText={setQuery}
              placeholder={t('channels.search')}
              style={styles.field}
            />
          )}
        </View>
      }
      ListEmptyComponent={channels && !isSearching ? nothing : <ButtonSpinner />}
      contentContainerStyle={styles.scroll}
      style={own.list}
    />
  );
}

/**
 * One row for both tabs. Parts of the second line that don't apply, such as the role of somebody
 * who is no admin, are passed to facts as falsy values.
 */
function ChannelRow({ channel, isTicked }: { channel: ChannelSummary; isTicked: boolean }) {
  const t = useT();
  const { c } = useTheme();
  const { id, name, avatarData, handle, followerCount, myRole, muted, visibility } = channel;
  // There is room for one icon at the right, and the lock wins. A private channel that the person
  // follows shows the lock in "Discover", not the tick.
  const tick = isTicked ? <Icon name="check" size={18} color={c.success} /> : undefined;
  return (
    <Row
      left={<EntityAvatar name={name} dataUri={avatarData} size={50} icon="megaphone" />}
      label={name}
      sublabel={facts(
        atName(handle),
        followersText(t, followerCount),
        myRole && t(`thread.role_${myRole}`),
        muted && t('channels.muted'),
      )}
      right={visibility === 'private' ? <Icon name="lock" size={16} color={c.muted} /> : tick}
      onPress={() => router.navigate({ pathname: '/channels/[id]', params: { id } })}
    />
  );
}

/**
 * Named apart from the shared group styles, which the list component already holds as "styles".
 */
const own = StyleSheet.create({
  list: { flex: 1 },
  header: { paddingTop: 8 },
  tabs: { flexDirection: 'row', gap: 8, marginTop: 10 },
});
