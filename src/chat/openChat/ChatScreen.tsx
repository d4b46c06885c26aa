import { router, useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useCallback } from 'react';
import { useLayout } from '@/ui/useLayout';
import { searchFor } from '../list/openMessage';
import { ChatThread } from './ChatThread';

interface ChatParams {
  id: string;
  messageId?: string;
  /** The search, in addresses of earlier versions. */
  q?: string;
}

/**
 * A conversation at its own address. In a wide window, it is shown beside the list of chats
 * instead.
 */
export function ChatScreen() {
  const {
    id = '',
    messageId,
    q,
  } = useLocalSearchParams<Partial<Record<keyof ChatParams, string>>>();
  const { isWide } = useLayout();
  if (isWide && id) return <BesideList id={id} messageId={messageId} q={q} />;
  return (
    <ChatThread
      conversationId={id}
      jumpMessageId={messageId}
      jumpQuery={q ?? searchFor(messageId)}
    />
  );
}

/** Opens the chat beside the list, and removes this screen from the history. */
function BesideList({ id, messageId, q }: ChatParams) {
  useFocusEffect(
    useCallback(() => {
      const jump = messageId && { messageId, ...(q && { q }) };
      const list = { pathname: '/(tabs)/chats', params: { open: id, ...jump } } as const;
      if (!router.canGoBack()) return router.replace(list);
      router.back();
      router.navigate(list);
    }, [id, messageId, q]),
  );
  return null;
}
