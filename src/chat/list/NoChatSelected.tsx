import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { DotWall } from '@/ui/brand/DotWall';
import { EmptyState } from '@/ui/EmptyState';

/** Shown beside the list while no chat is open. */
export function NoChatSelected() {
  const t = useT();
  return (
    <View style={{ flex: 1 }}>
      <DotWall />
      <EmptyState icon="chat" title={t('thread.pickChat')} body={t('thread.pickChatBody')} />
    </View>
  );
}
