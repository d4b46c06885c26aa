import { useChatsStore } from '@/messages/list/chatsStore';
import { selfSync } from '@/messages/ownDevices/selfSync';
import { isInForeground, onForegroundChange } from '@/platform/system/appState';
import { dismissNotificationOf } from '@/platform/system/notifications';

type Chats = ReturnType<typeof useChatsStore.getState>;

/**
 * Removes the notification of a chat when the chat is opened here, or read on any device. Returns the
 * function that ends this.
 */
export function dismissReadChats(): () => void {
  const endings = [
    onForegroundChange(dismissOpenChat),
    useChatsStore.subscribe((chats, before) => {
      if (chats.openConversationId !== before.openConversationId) dismissOpenChat();
      if (chats.conversations !== before.conversations) dismissRead(unreadIn(before), chats);
    }),
    // Messages that were read on another device first are never unread here.
    selfSync.onReadsChanged(async (items) => {
      await useChatsStore.getState().refreshLocal();
      dismissRead(
        items.map(({ c }) => c),
        useChatsStore.getState(),
      );
    }),
  ];
  return () => {
    for (const end of endings) end();
  };
}

function dismissOpenChat(): void {
  const { openConversationId } = useChatsStore.getState();
  if (openConversationId && isInForeground()) void dismissNotificationOf(openConversationId);
}

function dismissRead(ids: Iterable<string>, chats: Chats): void {
  const unread = unreadIn(chats);
  for (const id of ids) if (!unread.has(id)) void dismissNotificationOf(id);
}

const unreadIn = ({ conversations }: Chats): Set<string> =>
  new Set(conversations.flatMap(({ id, unreadCount }) => (unreadCount > 0 ? id : [])));
