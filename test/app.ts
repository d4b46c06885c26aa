/** What tests use of the app on a device. */
export { openDraft } from '@/chat/composer/draft';
export { exportChat } from '@/chat/openChat/exportChat';
export { discoveryRepository } from '@/contacts/discovery/discoveryRepository';
export * as verification from '@/contacts/verification/contactVerification';
export { authRepository } from '@/core/auth/authRepository';
export { useAuthStore } from '@/core/auth/authStore';
export { connectGoogleDrive } from '@/core/auth/googleSignIn';
export { currentSession, requireSession } from '@/core/auth/session';
export { onSignedOut, onSignOut } from '@/core/auth/signOutSteps';
export { supabase } from '@/core/backend';
export { cryptoManager } from '@/core/crypto/cryptoManager';
export { keyDirectory } from '@/core/crypto/keyDirectory';
export { LiveTopic } from '@/core/liveTopic';
export { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
export {
  loadPrivacySettings,
  onPrivacyChange,
  updatePrivacySettings,
} from '@/core/settings/privacyService';
export { useScreenProtectionStore } from '@/core/settings/screenProtection';
export { useSettingsStore } from '@/core/settings/settingsStore';
export { databaseService } from '@/core/storage/databaseService';
export { userChannel } from '@/core/userChannel';
export { postPollResultOnce } from '@/extensions/postPollResult';
export { groupRepository } from '@/groups/groupRepository';
export { followGroup } from '@/groups/groupSync';
export { cleanUpAccountFiles } from '@/media/accountFiles';
export { uploadEncryptedBytes } from '@/media/extensionMedia';
export { mediaRepository } from '@/media/mediaRepository';
export { markVoicePlayed, sendMediaMessage, voiceRecordingToMedia } from '@/media/mediaSender';
export { gifService } from '@/media/pickers/gifs/gifService';
export { stickerService } from '@/media/pickers/stickers/stickerService';
export { useStickerStore } from '@/media/pickers/stickers/stickerStore';
export { useChatsStore } from '@/messages/list/chatsStore';
export { conversationRepository } from '@/messages/list/conversationRepository';
export * as messageActions from '@/messages/messageActions';
export { messageRepository } from '@/messages/messageRepository';
export { useMessagesStore } from '@/messages/openChat/openChatStore';
export { selfSync } from '@/messages/ownDevices/selfSync';
export { presenceService } from '@/messages/presence/presenceService';
export { usePresenceStore, watchPresence } from '@/messages/presence/usePresence';
export { waitForTurn } from '@/messages/receiving/messageReceiver';
export { requestResends } from '@/messages/resendRequests';
export { postMessage } from '@/messages/sending/postMessage';
export { messagingStore } from '@/messages/stored/messagingStore';
export { getSodium } from '@/platform/crypto/sodium';
export { openDatabase } from '@/platform/storage/database';
export { cacheFolder, documentFolder, fileAt } from '@/platform/storage/files';
export { keyValueStore } from '@/platform/storage/keyValueStore';
export { secureStorage } from '@/platform/storage/secureStorage';
export { startAccountServices } from '@/shell/accountServices';
export { eraseDevice } from '@/shell/settings/eraseDevice';
export { startStoriesLive } from '@/stories/storiesLive';
export { useStoriesStore } from '@/stories/storiesStore';
export { downloadStoryMedia } from '@/stories/storyMedia';
export { reactToStory, replyToStory } from '@/stories/storyMessages';
export { storyRepository } from '@/stories/storyRepository';
