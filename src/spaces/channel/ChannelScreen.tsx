/*
 * Shows the channel named in the route on a screen of its own, with the member list as a drawer
 * and the details of a member as a sheet above it. Once the store is ready, it opens the space,
 * which loads its data if needed, and remembers the channel as the last one visited. Until the
 * channel's type is known, either a load failure or a notice that the channel can't be opened
 * takes its place. A tap on a person, in the messages or in the drawer, ends up in `userId`, which
 * the sheet follows.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { type ReactNode, use, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { quadInOut } from '@/ui/motion/curves';
import { animation, MotionPressable, MotionView } from '@/ui/motion/Motion';
import { useBackKey } from '@/ui/useBackKey';
import { useLayout } from '@/ui/useLayout';
import { LoadFailure } from '../home/LoadFailure';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { Toasts } from '../kit/Toasts';
import { spacesStyles } from '../kit/tokens';
import { MemberList } from '../members/MemberList';
import { MemberSheet } from '../members/MemberSheet';
import { isThread } from '../model/channel';
import { channelOf } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { ChannelView } from './ChannelView';

/** A channel or thread that fills the screen. */
export function ChannelScreen() {
  const t = useT();
  const styles = useStyles();
  const { spaceId, channelId } = useLocalSearchParams<{ spaceId: string; channelId: string }>();
  const ready = useSpacesStore((state) => state.ready);
  const failure = useSpacesStore((state) => state.failure);
  const isMember = useSpacesStore(({ spaces }) => spaceId in spaces);
  // Selects only the type, so that other changes to the channel don't render the whole screen
  // again. It is undefined as long as the channel isn't in the store.
  const type = useSpacesStore((state) => channelOf(state, spaceId, channelId)?.type);
  const [userId, setUserId] = useState<string | null>(null);
  const [showsMembers, setShowsMembers] = useState(false);

  // Membership is a dependency too, so the space is also opened when the person joins it while
  // this screen is already showing.
  useEffect(() => {
    if (ready && isMember) void useSpacesStore.getState().openSpace(spaceId);
  }, [ready, isMember, spaceId]);

  useEffect(() => {
    // Threads are left out, so the last channel remains the one that was visited before the
    // thread.
    if (ready && type && !isThread(type))
      useSpacesStore.getState().setLastChannel(spaceId, channelId);
  }, [ready, type, spaceId, channelId]);

  const goBack = () => goBackOr('/(tabs)/spaces');
  const open = (id: string) => router.navigate(`/space/${spaceId}/${id}`);

  return (
    <View style={styles.screen}>
      {ready && type && (
        <ChannelView
          spaceId={spaceId}
          channelId={channelId}
          onBack={goBack}
          onOpenThread={open}
          onSelectChannel={open}
          onToggleMembers={() => setShowsMembers(true)}
          onPressUser={setUserId}
        />
      )}
      {ready && !type && failure !== null && <LoadFailure />}
      {ready && !type && failure === null && (
        <EmptyState
          icon="lock-closed-outline"
          title={t('spaces.chan.cantOpen')}
          text={t('spaces.chan.cantOpenText')}
          action={<Button kind="secondary" title={t('common.back')} onPress={goBack} />}
        />
      )}
      {type && showsMembers && (
        <MemberDrawer onClose={() => setShowsMembers(false)}>
          <MemberList
            spaceId={spaceId}
            onPressUser={(pressed) => {
              // The drawer closes first, so that the sheet doesn't open on top of it.
              setShowsMembers(false);
              setUserId(pressed);
            }}
            style={styles.members}
          />
        </MemberDrawer>
      )}
      <MemberSheet spaceId={spaceId} userId={userId} onClose={() => setUserId(null)} />
      <Toasts />
    </View>
  );
}

/**
 * Lays its children over the right side of the screen and dims the rest. A press on the dimmed
 * part or the back key calls `onClose`. The parent mounts it only while it is open, so it slides
 * in anew each time.
 */
function MemberDrawer({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  const { top = 0, bottom = 0 } = use(SafeAreaInsetsContext) ?? {};
  useBackKey(onClose);

  return (
    <View style={styles.over}>
      <MotionPressable
        role="button"
        aria-label={t('spaces.chan.closeMembers')}
        onPress={onClose}
        style={styles.dimmed}
      />
      <MotionView
        style={[
          styles.drawer,
          { width: isWide ? 300 : '82%', paddingTop: top, paddingBottom: bottom },
          slideIn,
        ]}
      >
        {children}
      </MotionView>
    </View>
  );
}

/**
 * The percentage refers to the drawer's own width. It starts just beyond the right edge, where
 * `over` aligns it and cuts off what sticks out.
 */
const slideIn = animation(
  { from: { transform: 'translateX(100%)' }, to: { transform: 'translateX(0%)' } },
  { duration: 220, curve: quadInOut },
);

const useStyles = spacesStyles((S) => ({
  screen: { flex: 1, backgroundColor: S.bg2 },
  over: { ...StyleSheet.absoluteFill, overflow: 'hidden', alignItems: 'flex-end' },
  dimmed: { ...StyleSheet.absoluteFill, backgroundColor: S.overlay },
  members: { flex: 1, width: '100%' },
  drawer: { flex: 1, borderLeftWidth: 1, borderColor: S.border, backgroundColor: S.bg1 },
}));
