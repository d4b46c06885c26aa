/*
 * Shows the full stories screen: a notice in demo mode, a spinner until the store has loaded, and
 * then a sectioned list. The list takes the sorted groups from `useStoryTray` and splits them by
 * `traySection` into unseen, seen and muted. The person's own card, a load error and the
 * encryption note sit in the list's header, so they scroll with the rows. Whether the muted
 * section is open is local state and starts closed again when the list is mounted anew.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { SectionList, Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { EmptyState } from '@/ui/EmptyState';
import { Eyebrow } from '@/ui/Eyebrow';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { Page } from '@/ui/Page';
import { Pressy } from '@/ui/Pressy';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { Spinner } from '@/ui/Spinner';
import { Spoken } from '@/ui/Spoken';
import { useStoriesStore } from '../storiesStore';
import { useStoriesLive } from '../useStoriesLive';
import { GroupRow } from './GroupRow';
import { OwnStoryCard } from './OwnStoryCard';
import { TRAY_SECTIONS, traySection } from './trayRules';
import { composeStory, useStoryTray } from './useStoryTray';

/**
 * The three conditions below the header exclude each other, and demo mode wins: there the spinner
 * stays away even if the store never loads.
 */
export function StoriesScreen() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const isDemo = useAuthStore((state) => state.isDemo);
  const loaded = useStoriesStore((state) => state.loaded);
  // Called here and not in `StoriesList`, which isn't mounted until `loaded` is true. If the list
  // made this call, nothing on this screen would start the first load, and the spinner would stay.
  useStoriesLive();

  return (
    <Page>
      <ScreenHeader
        title={t('stories.title')}
        onBack={() => goBackOr('/(tabs)/chats')}
        right={
          <>
            <IconButton
              icon="lock"
              label={t('stories.privacy')}
              onPress={() => router.navigate('/stories/privacy')}
            />
            <IconButton icon="plus" label={t('stories.new')} onPress={composeStory} />
          </>
        }
      />
      {isDemo && <EmptyState icon="cloud" title={t('stories.title')} body={t('stories.demo')} />}
      {!isDemo && !loaded && <Spinner color={c.accent} style={styles.fill} />}
      {!isDemo && loaded && <StoriesList />}
    </Page>
  );
}

/**
 * Mounted once the stories are loaded, and never in demo mode. An error from a later load appears
 * above the rows, which stay visible.
 */
function StoriesList() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { mine, groups } = useStoryTray();
  const error = useStoriesStore((state) => state.error);
  // Drives the pull-to-refresh indicator. It is separate from `loaded`, so a reload keeps the list
  // on screen instead of going back to the full spinner.
  const isLoading = useStoriesStore((state) => state.isLoading);
  const load = useStoriesStore((state) => state.load);
  const [showsMuted, setShowsMuted] = useState(false);

  // Goes through the sections in the order of `TRAY_SECTIONS`. `filter` keeps the order of the
  // groups, so the newest author stays first within a section. An author falls into exactly one
  // section, which keeps the `userId` keys unique across the list.
  const sections = TRAY_SECTIONS.flatMap((key) => {
    const all = groups.filter((group) => traySection(group) === key);
    // Drops the section altogether, so that no header stands above nothing.
    if (all.length === 0) return [];
    // A closed muted section keeps its place with empty `data`, because its header is the button
    // that opens it. The count is stored apart for the same reason: with three muted authors it is
    // 3, while `data` is empty until the section opens.
    return { key, count: all.length, data: key === 'muted' && !showsMuted ? [] : all };
  });

  return (
    <SectionList
      sections={sections}
      keyExtractor={({ userId }) => userId}
      renderItem={({ item, index }) => <GroupRow group={item} index={index} />}
      renderSectionHeader={({ section: { key, count } }) =>
        key === 'muted' ? (
          <MutedHeader count={count} isOpen={showsMuted} onChange={setShowsMuted} />
        ) : (
          <View style={styles.section}>
            <Eyebrow>{t(key === 'unseen' ? 'stories.recent' : 'stories.viewed')}</Eyebrow>
          </View>
        )
      }
      ListHeaderComponent={
        <View style={styles.header}>
          <OwnStoryCard mine={mine} />
          {!!error && (
            <Spoken role="alert">
              <Text style={styles.error}>{error}</Text>
            </Spoken>
          )}
          <View style={styles.note}>
            <Icon name="lock" size={14} color={c.success} />
            <Text style={styles.noteText}>{t('stories.e2ee')}</Text>
          </View>
          {groups.length === 0 && (
            <EmptyState icon="users" title={t('stories.noneTitle')} body={t('stories.none')} />
          )}
        </View>
      }
      refreshing={isLoading}
      onRefresh={load}
      stickySectionHeadersEnabled={false}
      showsVerticalScrollIndicator={false}
      contentContainerStyle={styles.column}
      style={styles.fill}
    />
  );
}

interface MutedHeaderProps {
  count: number;
  isOpen: boolean;
  onChange: (isOpen: boolean) => void;
}

/**
 * Keeps no state: it asks for the opposite of `isOpen`, and `StoriesList` holds the value that
 * decides about the rows. The button already carries the title as its label, so the text inside
 * gives up its own role.
 */
function MutedHeader({ count, isOpen, onChange }: MutedHeaderProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const title = t('stories.mutedCount', { count });
  return (
    <Pressy
      aria-label={title}
      aria-expanded={isOpen}
      onPress={() => onChange(!isOpen)}
      scaleTo={1}
      style={styles.section}
    >
      <Eyebrow role="none">{title}</Eyebrow>
      <Icon name="down" size={15} color={c.faint} style={isOpen && styles.turned} />
    </Pressy>
  );
}

const useStyles = makeStyles((c, type) => ({
  fill: { flex: 1 },
  column: { width: '100%', maxWidth: 680, alignSelf: 'center', paddingBottom: 40 },
  header: { gap: 12, padding: 16, paddingBottom: 4 },
  error: { ...type.caption, color: c.danger, paddingHorizontal: 4 },
  note: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingHorizontal: 4 },
  noteText: { ...type.caption, flex: 1 },
  section: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 20,
    outlineOffset: -2,
  },
  turned: { transform: [{ rotate: '180deg' }] },
}));
