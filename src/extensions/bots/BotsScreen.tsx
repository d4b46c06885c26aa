/*
 * Switches between the public bot directory and the person's own bots with a segmented control. In
 * demo mode a notice replaces both, so neither list is mounted.
 */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { ScrollArea } from '@/ui/ScrollArea';
import { Segmented } from '@/ui/Segmented';
import { BotDirectory } from './BotDirectory';
import { NoBotsInDemo } from './NoBotsInDemo';
import { OwnBots } from './OwnBots';

/** The directory of public bots, and the person's own bots. */
export function BotsScreen() {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  // Only the selected tab is mounted. Going to the own bots and back therefore starts the
  // directory afresh, with an empty search field.
  const [tab, setTab] = useState<'directory' | 'mine'>('directory');
  return (
    <Page>
      <ScreenHeader title={t('settings.bots')} onBack={() => goBackOr('/(tabs)/settings')} />
      {isDemo ? (
        <NoBotsInDemo />
      ) : (
        <ScrollArea contentContainerStyle={styles.column}>
          <Segmented
            label={t('settings.bots')}
            options={[
              { value: 'directory', label: t('bots.directory') },
              { value: 'mine', label: t('bots.mine') },
            ]}
            value={tab}
            onChange={setTab}
          />
          {tab === 'directory' ? <BotDirectory /> : <OwnBots />}
        </ScrollArea>
      )}
    </Page>
  );
}

/**
 * The column fills a narrow screen, and on a wide one it stops at 760 and stays centred.
 */
const styles = StyleSheet.create({
  column: { width: '100%', maxWidth: 760, alignSelf: 'center', gap: 14, padding: 16 },
});
