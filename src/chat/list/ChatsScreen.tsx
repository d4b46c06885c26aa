import { router, useFocusEffect, useIsFocused, useLocalSearchParams } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useChatsStore } from '@/messages/list/chatsStore';
import { splitArchived } from '@/messages/list/conversationRules';
import { makeStyles } from '@/theme/ThemeProvider';
import { Screen } from '@/ui/Screen';
import { useLayout } from '@/ui/useLayout';
import { ChatThread } from '../openChat/ChatThread';
import { UnavailableChat } from '../openChat/UnavailableChat';
import { holdsMessageIn } from '../openChat/useHeldMessage';
import { ChatsPane } from './ChatsPane';
import { NoChatSelected } from './NoChatSelected';
import { openMessage, searchFor } from './openMessage';

/** The chat beside the list. */
interface OpenChat {
  conversationId: string;
  /** The message to begin at, and the search that led to it. */
  messageId?: string;
  query?: string;
  /** Changes each time, so that the same message can be opened twice. */
  visit?: number;
  /** The chat was opened automatically, because it is the first in the list. */
  isFirst?: boolean;
  /** The person has left the chat, or was removed. */
  isGone?: boolean;
}

/** All chats. On a wide window one of them is open beside the list. */
export function ChatsScreen() {
  const styles = useStyles();
  const { isWide } = useLayout();
  const { top, bottom } = useSafeAreaInsets();
  const [openChat, setOpenChat] = useOpenChat(isWide);

  useFocusEffect(
    useCallback(() => {
      void useChatsStore.getState().load();
    }, []),
  );

  return (
    <Screen style={styles.panes}>
      <View style={isWide ? styles.list : styles.onlyList}>
        <ChatsPane
          selectedId={isWide ? openChat?.conversationId : undefined}
          onOpen={(conversationId) =>
            isWide
              ? setOpenChat({ conversationId })
              : router.navigate({ pathname: '/chat/[id]', params: { id: conversationId } })
          }
          onOpenMessage={(conversationId, messageId, query) =>
            isWide
              ? setOpenChat(anew({ conversationId, messageId, query }))
              : openMessage(conversationId, messageId, query)
          }
        />
      </View>
      {isWide && (
        <View style={[styles.chat, { paddingTop: top, paddingBottom: bottom }]}>
          {openChat?.isGone ? (
            <UnavailableChat embedded />
          ) : openChat ? (
            <ChatThread
              key={openChat.visit}
              conversationId={openChat.conversationId}
              isAutomatic={openChat.isFirst}
              jumpMessageId={openChat.messageId}
              jumpQuery={openChat.query}
              embedded
            />
          ) : (
            <NoChatSelected />
          )}
        </View>
      )}
    </Screen>
  );
}

/** Opens a chat at its message, even if the same message was opened last. */
const anew =
  (chat: OpenChat) =>
  (shown: OpenChat | null): OpenChat => ({ ...chat, visit: (shown?.visit ?? 0) + 1 });

/** The chat that was opened last, by a click or an address. At first it is the top one. */
function useOpenChat(isWide: boolean) {
  const [openChat, setOpenChat] = useState<OpenChat | null>(null);
  const firstId = useChatsStore(({ conversations }) => splitArchived(conversations).active[0]?.id);
  const isInFront = useIsFocused();
  // Not while another tab is shown, because opening a chat marks it as read.
  if (isWide && isInFront && !openChat && firstId)
    setOpenChat({ conversationId: firstId, isFirst: true });

  const openId = openChat?.conversationId;
  useEffect(
    () =>
      useChatsStore.subscribe(({ conversations }, before) => {
        const isIn = (chats: ConversationRecord[]) => chats.some(({ id }) => id === openId);
        // Don't open another chat instead, because it would get the text that the person is typing.
        if (isIn(before.conversations) !== isIn(conversations))
          setOpenChat((shown) => shown && { ...shown, isGone: !isIn(conversations) });
      }),
    [openId],
  );

  // When the window gets narrow, the chat stays open at its own address.
  useEffect(() => {
    if (isWide || !openChat) return;
    const { conversationId: id, isFirst, isGone } = openChat;
    const isInUse = !isFirst || useChatPrefsStore.getState().drafts[id] || holdsMessageIn(id);
    if (isInFront && isInUse && !isGone) router.push({ pathname: '/chat/[id]', params: { id } });
    setOpenChat(null);
  }, [isWide, openChat, isInFront]);

  const { open, messageId, q } = useLocalSearchParams<{
    open?: string;
    messageId?: string;
    q?: string;
  }>();
  useEffect(() => {
    if (!open) return;
    setOpenChat(anew({ conversationId: open, messageId, query: q ?? searchFor(messageId) }));
    // Clear the parameters, so that the same address works again later.
    router.setParams({ open: undefined, messageId: undefined, q: undefined });
  }, [open, messageId, q]);

  return [openChat, setOpenChat] as const;
}

const useStyles = makeStyles((c) => ({
  panes: { flexDirection: 'row' },
  onlyList: { flex: 1 },
  list: { width: 400, borderRightWidth: 1, borderColor: c.line, backgroundColor: c.panel },
  chat: { flex: 1, backgroundColor: c.panel },
}));
