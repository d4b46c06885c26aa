/*
 * Shows the call history as a scrolling list, grouped by day and optionally limited to missed
 * calls. The parent owns the entries and the selection, while the filter and the refresh spinner
 * are local state. Entries pass through the filter, then through sectionsOf, and each section
 * becomes a heading with its rows. On a narrow window, the list also shows the recent people and
 * its own empty state.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { RefreshControl, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import { useT } from '@/i18n/translate';
import { mediaAdapter } from '@/platform/calls/mediaAdapter';
import { makeStyles } from '@/theme/ThemeProvider';
import { Chip } from '@/ui/Chip';
import { EmptyState } from '@/ui/EmptyState';
import { Eyebrow } from '@/ui/Eyebrow';
import { Note } from '@/ui/flow/Note';
import { IconButton } from '@/ui/IconButton';
import { useLayout } from '@/ui/useLayout';
import { useNow } from '@/ui/useNow';
import { CallRow } from './CallRow';
import { loadCallHistory } from './callHistory';
import { sectionsOf } from './historyRules';
import { RecentPeople } from './RecentPeople';

interface CallListProps {
  /** Null while the calls are loading. */
  entries: CallLogEntry[] | null;
  /**
   * Left undefined by CallsScreen on a narrow window, so that no row is highlighted where no
   * details are shown.
   */
  selectedId?: string;
  onPress: (entry: CallLogEntry) => void;
}

export function CallList({ entries, selectedId, onPress }: CallListProps) {
  const t = useT();
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const { isWide } = useLayout();
  const [filter, setFilter] = useState<'all' | 'missed'>('all');
  const [isRefreshing, setRefreshing] = useState(false);
  // Null counts as empty here, so the steps below need no special case. The markup still checks
  // the entries themselves, which keeps the empty state hidden while the calls are loading.
  const shown = (entries ?? []).filter(
    ({ direction }) => filter === 'all' || direction === 'missed',
  );
  // The day is judged against the current time, not stored. A call from 23:50 moves from today to
  // yesterday once useNow returns a time after midnight.
  const sections = sectionsOf(shown, useNow());

  // The reloaded calls aren't returned here. loadCallHistory writes them to the store, and they
  // come back through the entries prop.
  async function refresh() {
    setRefreshing(true);
    await loadCallHistory();
    setRefreshing(false);
  }

  // RecentPeople gets the unfiltered entries, so switching to missed calls doesn't change that
  // row. The empty state looks at the filtered ones, so it also appears when there are calls but
  // none was missed.
  return (
    <ScrollView
      style={{ marginTop: top }}
      contentContainerStyle={styles.content}
      showsVerticalScrollIndicator={false}
      refreshControl={<RefreshControl refreshing={isRefreshing} onRefresh={refresh} />}
    >
      <View style={styles.header}>
        <Text role="heading" style={styles.title}>
          {t('calls.title')}
        </Text>
        <IconButton
          icon="phonePlus"
          variant="filled"
          label={t('calls.newCall')}
          onPress={() => router.navigate('/(tabs)/contacts')}
        />
      </View>
      {!mediaAdapter.isAvailable() && (
        <Note icon="lock" style={styles.note}>
          {t('calls.unavailable')}
        </Note>
      )}
      {!isWide && entries && entries.length > 0 && <RecentPeople entries={entries} />}
      <View style={styles.chips}>
        <Chip label={t('calls.all')} active={filter === 'all'} onPress={() => setFilter('all')} />
        <Chip
          label={t('calls.missed')}
          active={filter === 'missed'}
          onPress={() => setFilter('missed')}
        />
      </View>
      {sections.map(({ day, data }) => (
        <View key={day}>
          <Eyebrow style={styles.day}>{t(`calls.${day}`)}</Eyebrow>
          {data.map((entry, index) => (
            <CallRow
              key={entry.id}
              entry={entry}
              index={index}
              isSelected={entry.id === selectedId}
              onPress={() => onPress(entry)}
            />
          ))}
        </View>
      ))}
      {!isWide && entries && shown.length === 0 && (
        <EmptyState icon="phone" title={t('calls.empty')} body={t('calls.emptyBody')} />
      )}
    </ScrollView>
  );
}

/**
 * The content has no horizontal padding, so that the rows and the row of recent people can reach
 * the edges. The other parts bring their own.
 */
const useStyles = makeStyles((_c, type) => ({
  content: { gap: 16, paddingTop: 14, paddingBottom: 24 },
  header: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 20 },
  title: { ...type.title, flex: 1 },
  note: { marginHorizontal: 20 },
  chips: { flexDirection: 'row', gap: 8, paddingHorizontal: 20 },
  day: { paddingHorizontal: 20, paddingBottom: 6 },
}));
