/*
 * Connects the stored call history with the list and, on a wide window, the details pane. Each
 * time the screen gains focus, the history is reloaded into the store, and the screen renders from
 * there. A tap selects a call when the window is wide and calls back when it is narrow.
 */
import { router, useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { EmptyState } from '@/ui/EmptyState';
import { Screen } from '@/ui/Screen';
import { useLayout } from '@/ui/useLayout';
import { CallDetails } from './CallDetails';
import { CallList } from './CallList';
import { callBack } from './callBack';
import { loadCallHistory, useCallHistory } from './callHistory';

/** The call history. On a wide window, the details of one call are shown next to the list. */
export function CallsScreen() {
  const styles = useStyles();
  const { isWide } = useLayout();
  const entries = useCallHistory((state) => state.entries);
  const [selectedId, select] = useState<string>();
  // Only the id is kept in state, so a reload can't leave an outdated entry on display.
  const selected = entries?.find(({ id }) => id === selectedId);
  // Selects the newest call if none is selected or the selected one is no longer loaded. Setting
  // state while rendering ends here after one more pass, because the entry is then found. An empty
  // history selects nothing.
  if (isWide && !selected && entries?.[0]) select(entries[0].id);

  // Without useCallback, every render would pass a new effect and load again.
  useFocusEffect(useCallback(() => void loadCallHistory(), []));

  return (
    <Screen style={styles.panes}>
      <View style={isWide ? styles.list : styles.fill}>
        <CallList
          entries={entries}
          selectedId={isWide ? selectedId : undefined}
          onPress={(entry) => (isWide ? select(entry.id) : callBack(entry))}
        />
      </View>
      {isWide && entries && (
        <View style={styles.fill}>
          {selected ? <CallDetails entry={selected} entries={entries} /> : <NoCalls />}
        </View>
      )}
    </Screen>
  );
}

function NoCalls() {
  const t = useT();
  const action = (
    <Button
      label={t('chats.newChat')}
      icon="users"
      size="md"
      onPress={() => router.navigate('/(tabs)/contacts')}
    />
  );
  return (
    <EmptyState icon="phone" title={t('calls.empty')} body={t('calls.emptyBody')} action={action} />
  );
}

const useStyles = makeStyles((c) => ({
  panes: { flexDirection: 'row' },
  fill: { flex: 1, justifyContent: 'center' },
  list: { width: 400, borderRightWidth: 1, borderColor: c.line, backgroundColor: c.panel },
}));
