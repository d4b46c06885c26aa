import { isConversationMuted } from '@/chat/muteStore';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { useChatsStore } from '@/messages/list/chatsStore';
import { onForegroundChange } from '@/platform/system/appState';
import { hasChannels, showInForeground } from '@/platform/system/notifications';
import { shouldPresentInForeground } from './notificationRules';
import { configureNotifications, registerForPush } from './pushRegistration';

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
  async function register() {
    if (!isDue || !useSettingsStore.getState().notifications) return;
    isDue = false;
    isDue = (await registerForPush(deviceId)) === 'error';
  }
  void register();
  // A first start without a line would leave the phone silent until Halu is started anew.
  return onForegroundChange((inForeground) => inForeground && register());
}
