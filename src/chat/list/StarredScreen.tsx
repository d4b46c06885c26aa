/*
 * Puts a header above StarredList and takes the optional conversationId from the route. The id
 * limits the list to one chat and finds that chat's title for the subtitle.
 */
import { useLocalSearchParams } from 'expo-router';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationTitle } from '@/messages/list/conversationRules';
import { DotWall } from '@/ui/brand/DotWall';
import { goBackOr } from '@/ui/goBackOr';
import { Screen } from '@/ui/Screen';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { StarredList } from './StarredList';

/** The starred messages of one chat, or of all. */
export function StarredScreen() {
  const t = useT();
  const { top } = useSafeAreaInsets();
  // An empty parameter is turned into undefined below, so the list then covers all chats.
  const { conversationId } = useLocalSearchParams<{ conversationId?: string }>();
  // Undefined without an id or for an unknown chat. Only the subtitle is lost then; the list still
  // uses the id.
  const conversation = useChatsStore(({ conversations }) =>
    conversations.find(({ id }) => id === conversationId),
  );
  return (
    <Screen grain={false} style={{ paddingTop: top }}>
      <DotWall />
      <ScreenHeader
        title={t('thread.starred')}
        subtitle={conversation && conversationTitle(conversation)}
        onBack={() => goBackOr('/(tabs)/chats')}
      />
      <StarredList conversationId={conversationId || undefined} />
    </Screen>
  );
}
