/*
 * Loads starred messages from the local store into state and shows them as a list. The state is
 * filled in one place, load, which runs when the screen gains focus, when stars or chats change,
 * and after a message is unstarred. The optional conversationId narrows what is loaded and also
 * decides where a press leads.
 */
import { LegendList } from '@legendapp/list/react-native';
import { router, useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { selfSync } from '@/messages/ownDevices/selfSync';
import { messagingStore } from '@/messages/stored/messagingStore';
import { makeStyles } from '@/theme/ThemeProvider';
import { EmptyState } from '@/ui/EmptyState';
import { useIsEntering } from '@/ui/motion/useIsEntering';
import { canHover } from '@/ui/useLayout';
import { openMessage } from './openMessage';
import { StarredMessage } from './StarredMessage';

/** The starred messages of one chat, or of all chats. */
export function StarredList({ conversationId }: { conversationId?: string }) {
  const t = useT();
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const isEntering = useIsEntering();
  // Undefined means that nothing has loaded yet, while an empty array means that there are no
  // stars. The render below relies on this difference.
  const [messages, setMessages] = useState<MessageRecord[]>();

  // Must keep its identity until conversationId changes. The focus effect depends on it, so a new
  // function at every render would subscribe and load again after each setMessages, without end.
  const load = useCallback(
    async () => setMessages(await messagingStore.getStarredMessages(conversationId)),
    [conversationId],
  );
  useFocusEffect(
    useCallback(() => {
      void load();
      const endings = [
        selfSync.onStarsChanged(load),
        // The list of chats changes when a message is edited, is deleted or disappears.
        useChatsStore.subscribe(load),
      ];
      // Runs when the screen loses focus or load changes, so a hidden list doesn't keep reloading
      // and subscriptions don't pile up.
      return () => {
        for (const end of endings) end();
      };
    }, [load]),
  );

  async function open(message: MessageRecord) {
    // A list of all chats has no single chat to return to, and a list without a screen behind it
    // can't go back. Both navigate to the message instead.
    if (!conversationId || !router.canGoBack())
      return openMessage(message.conversationId, message.id);
    // Go back to the chat from which this list was opened.
    await useMessagesStore.getState().jumpTo(conversationId, message.id);
    // Runs only after jumpTo has finished; if that fails, the list stays open.
    router.back();
  }

  // Reads the store again rather than removing the row by hand, so the list shows what was really
  // saved.
  async function unstar(message: MessageRecord) {
    await useMessagesStore.getState().star([message], false);
    await load();
  }

  const renderItem = ({ item, index }: { item: MessageRecord; index: number }) => (
    <StarredMessage
      message={item}
      index={index}
      enters={isEntering}
      showsChat={!conversationId}
      onPress={() => open(item)}
      onUnstar={() => unstar(item)}
    />
  );

  if (!messages) return null;
  if (messages.length === 0)
    return (
      <EmptyState
        icon="star"
        title={t('starred.emptyTitle')}
        body={t(canHover() ? 'starred.emptyMouse' : 'starred.empty')}
      />
    );
  return (
    <LegendList
      recycleItems={false}
      data={messages}
      keyExtractor={({ id }) => id}
      renderItem={renderItem}
      extraData={renderItem}
      showsVerticalScrollIndicator={false}
      contentContainerStyle={[styles.column, { paddingBottom: bottom + 32 }]}
      style={styles.list}
    />
  );
}

const useStyles = makeStyles(() => ({
  list: { flex: 1 },
  column: { width: '100%', maxWidth: 760, marginLeft: 'auto', marginRight: 'auto', paddingTop: 8 },
}));
