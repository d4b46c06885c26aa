import { isConversationMuted } from '@/chat/muteStore';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { useChatsStore } from '@/messages/list/chatsStore';
import { onForegroundChange } from '@/platform/system/appState';
import { hasChannels, mayNotify, showInForeground } from '@/platform/system/notifications';
import { dismissReadChats } from './dismissReadChats';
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
  const endForeground = onForegroundChange((inForeground) => inForeground && update());
  const endDismissing = dismissReadChats();
  // A restored backup or a transfer can turn notifications off.
  const endSettings = useSettingsStore.subscribe((settings, before) => {
    if (before.notifications && !settings.notifications) void update();
  });
  return () => {
    endForeground();
    endDismissing();
    endSettings();
  };
}
