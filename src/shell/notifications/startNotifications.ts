import { isConversationMuted } from '@/chat/muteStore';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { useChatsStore } from '@/messages/list/chatsStore';
import { isInForeground, onForegroundChange } from '@/platform/system/appState';
import {
  dismissNotificationOf,
  hasChannels,
  mayNotify,
  showInForeground,
} from '@/platform/system/notifications';
import { shouldPresentInForeground } from './notificationRules';
import { configureNotifications, ensureUnregistered, registerForPush } from './pushRegistration';

/** For a real account. Gives the function that ends it. */
export function startNotifications(deviceId: string): () => void {
  if (!hasChannels) return () => {};
  showInForeground((data) =>
    shouldPresentInForeground(data, {
      openConversationId: useChatsStore.getState().openConversationId,
      isMuted: isConversationMuted,
    }),
  );
  void configureNotifications();

  let isDue = true;
  let isDenied = false;
  const isWanted = () => useSettingsStore.getState().notifications;
  async function update() {
    if (!isWanted()) return ensureUnregistered(deviceId);
    // Asked once. After a "no" only the system's settings change that.
    if (isDenied && !(await mayNotify())) return;
    if (!isDue) return;
    isDue = false;
    const result = await registerForPush(deviceId);
    isDenied = result === 'denied';
    isDue = isDenied || result === 'error';
    if (!isWanted()) await ensureUnregistered(deviceId);
  }
  void update();
  // Without a line or a permission at the start, the phone would be silent until the next one.
  const endForeground = onForegroundChange((inForeground) => {
    if (!inForeground) return;
    dismissOpen();
    void update();
  });
  const endReading = useChatsStore.subscribe(dismissRead);
  // A restored backup or a transfer can turn notifications off.
  const endSettings = useSettingsStore.subscribe((settings, before) => {
    if (before.notifications && !settings.notifications) void update();
  });
  return () => {
    endForeground();
    endReading();
    endSettings();
  };
}

type Chats = ReturnType<typeof useChatsStore.getState>;

/** Removes the notifications of chats that were opened here, or read on any device. */
function dismissRead(chats: Chats, before: Chats): void {
  if (chats.openConversationId !== before.openConversationId) dismissOpen();
  if (chats.conversations === before.conversations) return;
  const unread = new Set(before.conversations.filter(isUnread).map(({ id }) => id));
  for (const chat of chats.conversations)
    if (unread.has(chat.id) && !isUnread(chat)) void dismissNotificationOf(chat.id);
}

function dismissOpen(): void {
  const { openConversationId } = useChatsStore.getState();
  if (openConversationId && isInForeground()) void dismissNotificationOf(openConversationId);
}

const isUnread = ({ unreadCount }: Chats['conversations'][number]) => unreadCount > 0;
