/*
 * Shows a spinner until the spaces store is ready, then a row with the bar of spaces and the
 * content, plus the toasts. Two stores steer the content: the home store says whether the chats
 * are shown, and the spaces store names the active space. An effect opens that space whenever its
 * id changes, even while the chats are shown in its place. With neither chats nor a space, the
 * pane shows a load failure or ways to get a space.
 */
import { router } from 'expo-router';
import { useEffect } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Spinner } from '@/ui/Spinner';
import { useLayout } from '@/ui/useLayout';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { Toasts } from '../kit/Toasts';
import { spacesStyles, useS } from '../kit/tokens';
import { useSpacesStore } from '../state/spacesStore';
import { DmList } from './DmList';
import { DmPane } from './DmPane';
import { LoadFailure } from './LoadFailure';
import { ServerRail } from './ServerRail';
import { SpacePanes } from './SpacePanes';
import { useSpacesHome } from './spacesHomeStore';

/** The spaces tab, with the bar of spaces and beside it the person's chats or one space. */
export function SpacesHome() {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const ready = useSpacesStore((state) => state.ready);

  if (!ready)
    return (
      <View style={styles.waiting}>
        <Spinner size="large" color={S.accentLight} />
        <Text style={styles.loading}>{t('spaces.loading')}</Text>
      </View>
    );

  return (
    <View style={styles.home}>
      <ServerRail />
      <Content />
      <Toasts />
    </View>
  );
}

function Content() {
  const styles = useStyles();
  const { isWide } = useLayout();
  const home = useSpacesHome((state) => state.home);
  const failure = useSpacesStore((state) => state.failure);
  // Takes the id from the entry in `spaces`, not from `activeSpaceId` itself. An active id without
  // an entry therefore counts as no space, and SpacePanes isn't rendered for it.
  const spaceId = useSpacesStore(({ spaces, activeSpaceId }) => spaces[activeSpaceId ?? '']?.id);

  useEffect(() => {
    const { filesFor, openFiles } = useSpacesHome.getState();
    // Files belong to one space. If they were open for space A and B becomes active, they are
    // closed, so they don't reappear on a later return to A.
    if (filesFor !== spaceId) openFiles(null);
    // Open the space again even if it was restored from the last start, because its events must be
    // subscribed to.
    if (spaceId) void useSpacesStore.getState().openSpace(spaceId);
  }, [spaceId]);

  // Checked before the space, so the chats win while a space is still active. SpacePanes is then
  // unmounted and loses its local state, such as the chosen thread.
  if (home)
    return (
      <>
        <DmList style={isWide ? styles.chats : styles.onlyChats} />
        {isWide && <DmPane />}
      </>
    );
  if (spaceId) return <SpacePanes spaceId={spaceId} />;
  // An empty list can also result from failed loading, so invite the person to create a space only
  // if no failure is recorded.
  return <View style={styles.pane}>{failure === null ? <NoSpaces /> : <LoadFailure />}</View>;
}

function NoSpaces() {
  const t = useT();
  const styles = useStyles();

  return (
    <EmptyState
      art="spaces"
      title={t('spaces.empty.title')}
      text={t('spaces.empty.text')}
      action={
        <View style={styles.ways}>
          <Button
            icon="add"
            title={t('spaces.empty.create')}
            onPress={() => router.navigate('/space/create')}
          />
          <Button
            kind="secondary"
            icon="compass-outline"
            title={t('spaces.empty.join')}
            onPress={() => router.navigate('/space/discover')}
          />
          <Text style={styles.tip}>{t('spaces.empty.tip')}</Text>
        </View>
      }
    />
  );
}

const useStyles = spacesStyles((S) => ({
  waiting: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    backgroundColor: S.bg0,
  },
  loading: { color: S.text2, fontSize: 14 },
  home: { flex: 1, flexDirection: 'row', backgroundColor: S.bg0 },
  chats: { width: 280, borderRightWidth: 1, borderColor: S.border },
  onlyChats: { flex: 1 },
  pane: { flex: 1, backgroundColor: S.bg2 },
  ways: { width: 260, maxWidth: '100%', marginTop: 8, gap: 10 },
  tip: { color: S.text3, fontSize: 12.5, textAlign: 'center' },
}));
