import type { SessionSnapshot } from '@/core/auth/session';
import { onSignedOut, onSignOut } from '@/core/auth/signOutSteps';
import { loadPrivacySettings } from '@/core/settings/privacyService';
import { userChannel } from '@/core/userChannel';
import { useChatsStore } from '@/messages/chatsStore';
import { startInbox } from '@/messages/inbox';
import { closeAllConversationChannels } from '@/messages/openChatStore';
import { presenceService } from '@/messages/presenceService';
import { stopAllPresenceWatches } from '@/messages/usePresence';
import { onForegroundChange } from '@/platform/appState';

/** What runs while somebody is signed in. Ends at the sign-out, or by the function that it gives. */
export function startAccountServices({ userId, deviceId, isDemo }: SessionSnapshot): () => void {
  if (isDemo) return () => {};
  let hasEnded = false;
  const endInbox = startInbox();
  void userChannel.start(userId);
  // Presence begins with the choices that were made on other devices.
  void loadPrivacySettings().finally(() => {
    if (!hasEnded) presenceService.start(userId, deviceId);
  });
  const endForeground = onForegroundChange((inForeground) => {
    if (!inForeground) return;
    void loadPrivacySettings();
    void useChatsStore.getState().load();
  });

  function end() {
    if (hasEnded) return;
    hasEnded = true;
    forgetStep();
    endForeground();
    presenceService.stop();
    endInbox();
    userChannel.stop();
  }
  const forgetStep = onSignOut(end);
  return end;
}

onSignedOut(() => {
  stopAllPresenceWatches();
  closeAllConversationChannels();
  useChatsStore.getState().reset();
});
