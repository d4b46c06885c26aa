/*
 * Shows the settings of one channel or category, looked up by the space and channel ids in the
 * route. Two tabs switch between the overview and the permissions. The overview stays mounted
 * behind the other tab, while the permissions are mounted only when shown and so start afresh each
 * time.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { ScrollArea } from '@/ui/ScrollArea';
import { IconBtn } from '../kit/IconBtn';
import { useChannel } from '../state/selectors';
import { AdminFrame } from './AdminFrame';
import { kindOf } from './adminRules';
import { useAdminStyles } from './adminStyles';
import { ChannelOverview } from './ChannelOverview';
import { ChannelPermissions } from './ChannelPermissions';
import { Missing } from './Missing';
import { Tabs } from './Tabs';

/**
 * Each entry is a tab key, a state value and the last part of a translation key, so a new page
 * also needs a text under spaces.chset.
 */
const PAGES = ['overview', 'permissions'] as const;

/** Settings of a channel or a category. */
export function ChannelSettingsScreen() {
  const t = useT();
  const styles = useAdminStyles();
  const { spaceId, channelId } = useLocalSearchParams<{ spaceId: string; channelId: string }>();
  const channel = useChannel(spaceId, channelId);
  // Kept outside the ScrollArea, whose key is the channel id: a change of that id remounts the
  // forms but leaves the chosen tab as it is.
  const [page, setPage] = useState<(typeof PAGES)[number]>('overview');
  // This early return has to stay below the hooks, because React needs the same hooks to run in
  // the same order on each render.
  if (!channel) return <Missing title={t('spaces.chset.notFound')} />;

  const kind = kindOf(channel);
  return (
    <AdminFrame
      title={(kind === 'text' ? '#' : '') + channel.name}
      subtitle={t(
        kind === 'category' ? 'spaces.chset.categorySettings' : 'spaces.chset.channelSettings',
      )}
      left={
        <IconBtn
          name="arrow-back"
          label={t('common.back')}
          onPress={() => goBackOr('/(tabs)/spaces')}
        />
      }
    >
      <ScrollArea
        key={channelId}
        contentContainerStyle={[
          styles.page,
          styles.stack,
          { maxWidth: 900, alignSelf: 'center', paddingTop: 4 },
        ]}
      >
        <Tabs
          tabs={PAGES.map((key) => ({ key, label: t(`spaces.chset.${key}`) }))}
          shown={page}
          onChange={setPage}
        />
        {/* Hidden instead of removed, so that unsaved text is kept. */}
        <View style={page === 'overview' ? styles.stack : { display: 'none' }}>
          <ChannelOverview channel={channel} />
        </View>
        {page === 'permissions' && <ChannelPermissions channel={channel} />}
      </ScrollArea>
    </AdminFrame>
  );
}
