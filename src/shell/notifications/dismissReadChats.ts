import { useChatsStore } from '@/messages/list/chatsStore';
import { selfSync } from '@/messages/ownDevices/selfSync';
import { isAppVisible, onAppVisible } from '@/platform/system/cover';
import { dismissNotificationsOf } from '@/platform/system/notifications';

type Chats = ReturnType<typeof useChatsStore.getState>;

/**
 * Removes the notification of a chat when the chat is opened here, or read on any device. Returns a
 * function that stops this.
 */
export function dismissReadChats(): () => void {
  const endings = [
    onAppVisible(dismissOpenChat),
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
  if (openConversationId && isAppVisible()) void dismissNotificationsOf([openConversationId]);
}

function dismissRead(ids: Iterable<string>, chats: Chats): void {
  const unread = unreadIn(chats);
  const read = [...ids].filter((id) => !unread.has(id));
  // All in one call, because each asks the system, and after a month offline there can be hundreds.
  if (read.length > 0) void dismissNotificationsOf(read);
}

const unreadIn = ({ conversations }: Chats): Set<string> =>
  new Set(conversations.flatMap(({ id, unreadCount }) => (unreadCount > 0 ? id : [])));
