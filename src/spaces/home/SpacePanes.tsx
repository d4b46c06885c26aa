import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { fadeIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { useLayout } from '@/ui/useLayout';
import { ChannelView } from '../channel/ChannelView';
import { TextChannelView } from '../channel/TextChannelView';
import { FilesView } from '../files/FilesView';
import { EmptyState } from '../kit/EmptyState';
import { spacesStyles } from '../kit/tokens';
import { MemberList } from '../members/MemberList';
import { MemberSheet } from '../members/MemberSheet';
import { isThread, isVoiceLike, type SpaceChannel } from '../model/channel';
import { channelOf, dataOf, useChannel, useChannelTree } from '../state/selectors';
import { useSpacesPrefs } from '../state/spacesPrefs';
import { useSpacesStore } from '../state/spacesStore';
import { ChannelSidebar } from './ChannelSidebar';
import { LoadFailure } from './LoadFailure';
import { messageUser } from './messageUser';
import { useSpacesHome } from './spacesHomeStore';

/**
 * From this window width on, a thread opens beside its channel, which is then still as wide as on a
 * phone.
 */
const BESIDE_WIDTH = 1040;

/** The panes of a space. A narrow window only lists the channels, and each opens as a screen. */
export function SpacePanes({ spaceId }: { spaceId: string }) {
  const t = useT();
  const styles = useStyles();
  const { width, isWide, isXL } = useLayout();
  const { top } = useSafeAreaInsets();
  const [userId, setUserId] = useState<string | null>(null);
  const isLoaded = useSpacesStore((state) => dataOf(state, spaceId).loaded);
  const { channel, isReplacement } = useSelectedChannel(spaceId);
  const { id: channelId, type } = channel ?? {};
  const showsFiles = useSpacesHome((state) => state.filesFor === spaceId);
  const openFiles = useSpacesHome((state) => state.openFiles);
  const prefersMembers = useSpacesPrefs((prefs) => prefs.showMemberList);
  const [membersOpen, setMembersOpen] = useStateUntilChange(prefersMembers, prefersMembers);
  const [chosenThreadId, setThreadId] = useStateUntilChange<string | null>(null, channelId);
  // The thread may have been deleted after it was chosen.
  const threadId = useChannel(spaceId, chosenThreadId)?.id;
  const isCovered = !showsFiles && threadId !== undefined && width < BESIDE_WIDTH;

  // Also remember a channel that was shown without being chosen. Otherwise a new first channel
  // would replace it, and receive the rest of what the person is typing.
  useEffect(() => {
    if (isWide && isLoaded && channelId)
      useSpacesStore.getState().setLastChannel(spaceId, channelId);
  }, [isWide, isLoaded, spaceId, channelId]);

  function selectChannel(channel: SpaceChannel) {
    openFiles(null);
    if (isThread(channel.type)) setThreadId(channel.id);
    else showChannel(channel);
  }

  function followMention(mentionedId: string) {
    const channel = channelOf(useSpacesStore.getState(), spaceId, mentionedId);
    if (channel) selectChannel(channel);
  }

  const shared = {
    spaceId,
    onPressUser: setUserId,
    onOpenThread: setThreadId,
    onSelectChannel: followMention,
  };
  const besidePanes = {
    activeChannelId: showsFiles ? undefined : (threadId ?? channelId),
    onSelectChannel: selectChannel,
    onOpenFiles: () => openFiles(spaceId),
    filesActive: showsFiles,
    style: styles.sidebar,
  };
  const alone = { onSelectChannel: openChannelScreen, style: styles.onlySidebar };

  return (
    <>
      {/* One element for both layouts, so that a sheet over it stays open when the device is
          rotated. */}
      <ChannelSidebar
        key={spaceId}
        spaceId={spaceId}
        onPressUser={setUserId}
        {...(isWide ? besidePanes : alone)}
      />
      {isWide && (
        <View style={styles.panes}>
          <View aria-hidden={isCovered} style={[styles.main, isCovered && styles.covered]}>
            {showsFiles && <FilesView spaceId={spaceId} onClose={() => openFiles(null)} />}
            {!showsFiles && channelId && (
              <MotionView key={channelId} style={[styles.main, fadeIn, lasting(140)]}>
                <ChannelView
                  {...shared}
                  channelId={channelId}
                  isCovered={isCovered}
                  isReplacement={isReplacement}
                  membersOpen={membersOpen && !threadId}
                  onToggleMembers={() => setMembersOpen(!membersOpen)}
                />
              </MotionView>
            )}
            {!showsFiles && !channelId && !isLoaded && <LoadFailure />}
            {!showsFiles && !channelId && isLoaded && (
              <EmptyState
                icon="chatbox-ellipses-outline"
                title={t('spaces.noChannelsTitle')}
                text={t('spaces.noChannelsText')}
              />
            )}
          </View>
          {!showsFiles && threadId && (
            <View
              key={threadId}
              style={[
                styles.side,
                { width: isXL ? 420 : 360, paddingTop: top },
                isCovered && styles.covering,
              ]}
            >
              <TextChannelView
                {...shared}
                channelId={threadId}
                compactHeader
                onBack={() => setThreadId(null)}
              />
            </View>
          )}
          {!showsFiles && !threadId && membersOpen && !(type && isVoiceLike(type)) && (
            <MemberList
              spaceId={spaceId}
              onPressUser={setUserId}
              style={[styles.members, { paddingTop: top }]}
            />
          )}
        </View>
      )}
      <MemberSheet
        spaceId={spaceId}
        userId={userId}
        onClose={() => setUserId(null)}
        onMessage={(userId) => messageUser(userId, isWide)}
      />
    </>
  );
}

const openChannelScreen = ({ spaceId, id: channelId }: SpaceChannel) =>
  router.navigate({ pathname: '/space/[spaceId]/[channelId]', params: { spaceId, channelId } });

interface SelectedChannel {
  channel?: SpaceChannel;
  /** The last open channel is gone, so this one is shown instead. */
  isReplacement?: boolean;
}

/** Returns the last open channel, or else the first that isn't a voice room. */
function useSelectedChannel(spaceId: string): SelectedChannel {
  const lastId = useSpacesStore(({ lastChannel }) => lastChannel[spaceId]);
  const last = useChannel(spaceId, lastId);
  const tree = useChannelTree(spaceId);
  if (last && !isThread(last.type)) return { channel: last };
  const channel = tree.flatMap(({ channels }) => channels).find(({ type }) => !isVoiceLike(type));
  return { channel, isReplacement: lastId !== undefined };
}

/** A state that is reset to `initial` when `source` changes. */
function useStateUntilChange<Value>(initial: Value, source: unknown) {
  const [state, setState] = useState({ value: initial, source });
  const isStale = state.source !== source;
  if (isStale) setState({ value: initial, source });
  return [isStale ? initial : state.value, (value: Value) => setState({ value, source })] as const;
}

/**
 * Opens a channel, which may be in another space if it comes from the bar of the voice connection.
 * Joins voice rooms, but not stages.
 */
function showChannel({ id, spaceId, type }: SpaceChannel): void {
  const { activeSpaceId, setLastChannel, openSpace, joinVoice } = useSpacesStore.getState();
  setLastChannel(spaceId, id);
  if (spaceId !== activeSpaceId) void openSpace(spaceId);
  if (type === 'voice') void joinVoice(id);
}

const useStyles = spacesStyles((S) => ({
  onlySidebar: { flex: 1 },
  sidebar: { width: 240 },
  panes: { flex: 1, minWidth: 0, flexDirection: 'row' },
  main: { flex: 1, minWidth: 0, backgroundColor: S.bg2 },
  members: { borderLeftWidth: 1, borderColor: S.border },
  // Hidden instead of removed, so that it keeps its scroll position. The Tab key skips hidden
  // elements.
  covered: { visibility: 'hidden' } as object,
  covering: { ...StyleSheet.absoluteFill, width: 'auto', borderLeftWidth: 0 },
  side: { borderLeftWidth: 1, borderColor: S.border, backgroundColor: S.bg2 },
}));
