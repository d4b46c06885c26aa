import { type HistoryScreen, startBackups } from '@/backup/backupRoutine';
import { callService } from '@/calls/callService';
import { forgetStoredTexts } from '@/chat/composer/draft';
import { useMuteStore } from '@/chat/muteStore';
import { onSignOut } from '@/core/auth/signOutSteps';
import { loadPrivacySettings } from '@/core/settings/privacyService';
import { isPrivacyKnown } from '@/core/settings/settingsStore';
import { userChannel } from '@/core/userChannel';
import { followDepartures } from '@/groups/groupSync';
import { forgetStoredRecordings } from '@/media/voice/keptRecordings';
import { startInbox } from '@/messages/inbox';
import { useChatsStore } from '@/messages/list/chatsStore';
import { presenceService } from '@/messages/presence/presenceService';
import { onForegroundChange } from '@/platform/system/appState';
import { startNotifications } from './notifications/startNotifications';
import { restartWhenDamaged } from './restartWhenDamaged';

/**
 * Starts everything that runs while a real account is signed in. It ends when the person signs out,
 * while the server still accepts requests, or when the returned function is called.
 */
export function startAccountServices(
  userId: string,
  deviceId: string,
  open: (screen: HistoryScreen) => void,
): () => void {
  let hasEnded = false;
  const endInbox = startInbox();
  const endDepartures = followDepartures();
  const endNotifications = startNotifications(deviceId);
  const endBackups = startBackups(userId, open);
  callService.start();
  userChannel.start(userId);
  restartWhenDamaged(userId).catch((error) => console.warn('[Database] repair failed:', error));
  void loadChoices();
  const endJoining = userChannel.onJoin(loadChoices);
  void forgetStoredTexts();
  void forgetStoredRecordings();
  const endForeground = onForegroundChange((inForeground) => {
    if (!inForeground) return;
    void loadChoices();
    void useChatsStore.getState().load();
  });

  /** Loads settings that may have changed on other devices. */
  async function loadChoices() {
    void useMuteStore.getState().load();
    await loadPrivacySettings();
    if (!hasEnded && isPrivacyKnown()) presenceService.start(userId, deviceId);
  }

  function end() {
    if (hasEnded) return;
    hasEnded = true;
    void callService.stop();
    endNotifications();
    endBackups();
    endForeground();
    endJoining();
    presenceService.stop();
    endDepartures();
    endInbox();
    userChannel.stop();
  }
  const forget = onSignOut(end);
  return () => {
    forget();
    end();
  };
}
