/*
 * Leads from an explanation through the search of the address book to the friends found. The hook
 * useFindFriends holds the phase, and this screen only draws it: intro, reading and matching share
 * one page, while the results replace it. The demo shows a note instead and offers no way to
 * start.
 */
import { router } from 'expo-router';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { FlowCard } from '@/ui/flow/FlowCard';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { ProgressBar } from '@/ui/flow/ProgressBar';
import { IconButton } from '@/ui/IconButton';
import { FoundFriends } from './FoundFriends';
import { HowPrivate } from './HowPrivate';
import { useFindFriends } from './useFindFriends';

/**
 * Has no entry for the results, because that phase returns its own screen before a label is looked
 * up. A new phase needs either an entry here or a return of its own.
 */
const LABELS = {
  intro: 'discovery.allow',
  reading: 'discovery.reading',
  matching: 'discovery.matching',
} as const;

const openSettings = () => router.navigate('/discovery/settings');

/** Finds people from the address book who have chosen to be found. */
export function FindFriendsScreen() {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  // Called before the early returns below, as hooks must run in the same order on each render.
  const { search, start } = useFindFriends();
  const header = {
    title: t('discovery.title'),
    right: <IconButton icon="sliders" label={t('settings.findMe')} onPress={openSettings} />,
  };

  if (isDemo)
    return (
      <FlowScreen {...header}>
        <Note>{t('discovery.demo')}</Note>
      </FlowScreen>
    );
  if (search.phase === 'results')
    return <FoundFriends header={header} findings={search.findings} />;
  // The button shows that it is loading from the moment reading begins, but the progress bar waits
  // for matching, the phase for which a progress value is used here.
  return (
    <FlowScreen {...header}>
      <FlowCard icon="users" title={t('discovery.headline')} body={t('discovery.sub')} />
      <HowPrivate />
      <Button
        label={t(LABELS[search.phase])}
        icon="search"
        loading={search.phase !== 'intro'}
        onPress={start}
      />
      {search.phase === 'matching' && (
        <ProgressBar value={search.progress} label={t('discovery.matching')} />
      )}
      <Button
        label={t('discovery.letFind')}
        icon="eye"
        variant="secondary"
        onPress={openSettings}
      />
    </FlowScreen>
  );
}
