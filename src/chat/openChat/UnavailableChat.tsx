import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { EmptyState } from '@/ui/EmptyState';
import { goBackOr } from '@/ui/goBackOr';
import { Screen } from '@/ui/Screen';
import { ScreenHeader } from '@/ui/ScreenHeader';

/** Shown instead of a chat that was deleted, or that the person is no longer in. */
export function UnavailableChat({ embedded }: { embedded: boolean }) {
  const t = useT();
  const { top } = useSafeAreaInsets();
  return (
    <Screen grain={false} style={!embedded && { paddingTop: top }}>
      {!embedded && (
        <ScreenHeader title={t('chats.title')} onBack={() => goBackOr('/(tabs)/chats')} />
      )}
      <EmptyState icon="chat" title={t('thread.unavailable')} body={t('thread.unavailableBody')} />
    </Screen>
  );
}
