import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { DotWall } from '@/ui/brand/DotWall';
import { EmptyState } from '@/ui/EmptyState';

/** Stands beside the list while there is no chat to show. */
export function NoChatSelected() {
  const t = useT();
  return (
    <View style={{ flex: 1 }}>
      <DotWall />
      <EmptyState icon="chat" title={t('thread.pickChat')} body={t('thread.pickChatBody')} />
    </View>
  );
}
