import { Redirect, useLocalSearchParams } from 'expo-router';
import { useLayout } from '@/ui/useLayout';
import { ConversationScreen } from './ConversationScreen';

/** A conversation at its own address. On a wide window it stands beside the list of chats instead. */
export function ChatScreen() {
  const {
    id = '',
    messageId,
    q,
  } = useLocalSearchParams<Record<'id' | 'messageId' | 'q', string>>();
  const { isWide } = useLayout();
  if (!isWide || !id)
    return <ConversationScreen conversationId={id} jumpMessageId={messageId} jumpQuery={q} />;

  const jump = messageId && { messageId, q: q ?? '' };
  return <Redirect href={{ pathname: '/(tabs)/chats', params: { open: id, ...jump } }} />;
}
