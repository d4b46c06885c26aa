import { isConversationMuted } from '@/chat/muteStore';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { isOnScreen } from '@/messages/openChat/openChatStore';
import { onForegroundChange } from '@/platform/system/appState';
import { hasChannels, mayNotify, showInForeground } from '@/platform/system/notifications';
import { dismissReadChats } from './dismissReadChats';
import { shouldPresentInForeground } from './notificationRules';
import { configureNotifications, ensureUnregistered, registerForPush } from './pushRegistration';

/** Starts notifications for a real account. Returns a function that stops them. */
export function startNotifications(deviceId: string): () => void {
  if (!hasChannels) return () => {};
  showInForeground((data) =>
    shouldPresentInForeground(data, { isOnScreen, isMuted: isConversationMuted }),
  );
  void configureNotifications();

  let isDue = true;
  let isDenied = false;
  const isWanted = () => useSettingsStore.getState().notifications;
  async function update() {
    if (!isWanted()) return ensureUnregistered(deviceId);
    // Ask only once. After a refusal, the person has to allow notifications in the system's
    // settings.
    if (isDenied && !(await mayNotify())) return;
    if (!isDue) return;
    isDue = false;
    const result = await registerForPush(deviceId);
    isDenied = result === 'denied';
    isDue = isDenied || result === 'error';
    if (!isWanted()) await ensureUnregistered(deviceId);
  }
  void update();
  // Retry when the app returns to the foreground. If the connection or the permission was missing
  // at the start, the phone would otherwise get no pushes until the next start.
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
