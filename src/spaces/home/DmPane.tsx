/*
 * Shows the selected chat's thread, or an empty state with a button for a new chat. The selection
 * comes from the spaces home store and is checked against the chats store, so the pane follows
 * both.
 */
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { beginNewChat } from '@/chat/list/newChat';
import { ChatThread } from '@/chat/openChat/ChatThread';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { spacesStyles } from '../kit/tokens';
import { useSpacesHome } from './spacesHomeStore';

/** The chat that was selected in the list beside it. */
export function DmPane() {
  const t = useT();
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const dmId = useSpacesHome((state) => state.dmId);
  // An id can be selected while its chat is not in the list, for example before the chats have
  // loaded. Requiring both shows the empty state then, not a thread for an unlisted chat.
  const isListed = useChatsStore(({ conversations }) =>
    conversations.some(({ id }) => id === dmId),
  );

  return (
    <View style={[styles.pane, { paddingTop: top, paddingBottom: bottom }]}>
      {dmId && isListed ? (
        <ChatThread conversationId={dmId} embedded />
      ) : (
        <EmptyState
          art="dms"
          title={t('spaces.dm.pickTitle')}
          text={t('spaces.dm.pickText')}
          action={
            <Button icon="create-outline" title={t('spaces.dm.new')} onPress={beginNewChat} />
          }
        />
      )}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({ pane: { flex: 1, minWidth: 0, backgroundColor: S.bg2 } }));
