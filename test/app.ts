/** What tests use of the app on a device. */

export { maybeRunAutoBackup } from '@/backup/backupRoutine';
export * as backups from '@/backup/backupService';
export { backupStatus, useBackupStore } from '@/backup/backupStore';
export { generateRecoveryKey } from '@/backup/format/recoveryKey';
export { claimBackup } from '@/backup/ownBackups';
export { isDriveConnected } from '@/backup/places/driveAccess';
export { downloadBackup, getRemoteBackupInfo, PLACES } from '@/backup/remoteBackup';
export { callService } from '@/calls/callService';
export { useCallStore } from '@/calls/callStore';
export { CallEngine } from '@/calls/connection/callEngine';
export { useCallHistory } from '@/calls/history/callHistory';
export * as mediaControls from '@/calls/mediaControls';
export { openDraft } from '@/chat/composer/draft';
export { useMuteStore } from '@/chat/muteStore';
export { exportChat } from '@/chat/openChat/exportChat';
export { discoveryRepository } from '@/contacts/discovery/discoveryRepository';
export * as verification from '@/contacts/verification/contactVerification';
export { authRepository } from '@/core/auth/authRepository';
export { useAuthStore } from '@/core/auth/authStore';
export { clientStorage, SESSION_KEY } from '@/core/auth/clientStorage';
export { connectGoogleDrive } from '@/core/auth/googleSignIn';
export { currentSession, requireSession } from '@/core/auth/session';
export { onSignedOut, onSignOut } from '@/core/auth/signOutSteps';
export { supabase } from '@/core/backend';
export { cryptoManager } from '@/core/crypto/cryptoManager';
export { keyDirectory } from '@/core/crypto/keyDirectory';
export { sessionService } from '@/core/crypto/sessionService';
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
export { approveLinkAndSendHistory, approveTransferAndSend } from '@/devices/approval';
export { NewDeviceLinkSession } from '@/devices/link/newDeviceLinkSession';
export { buildSnapshot } from '@/devices/snapshot/buildSnapshot';
export { importSnapshot } from '@/devices/snapshot/importSnapshot';
export { decodeSnapshot } from '@/devices/snapshot/snapshotFormat';
export { TransferReceiver } from '@/devices/transfer/transferReceiver';
export { findUnlistedKeys } from '@/devices/unlistedDevices';
export { attachmentService } from '@/extensions/attachments/attachmentService';
export { postPollResultOnce } from '@/extensions/attachments/postPollResult';
export { botRepository } from '@/extensions/bots/botRepository';
export { MiniAppSession } from '@/extensions/miniApps/miniAppSession';
export { paymentService } from '@/extensions/payments/paymentService';
export { channelRepository } from '@/groups/channels/channelRepository';
export { useChannelsStore } from '@/groups/channels/channelsStore';
export { pickPostImage } from '@/groups/channels/pickPostImage';
export { watchChannel } from '@/groups/channels/watchChannel';
export { useCommunitiesStore } from '@/groups/communities/communitiesStore';
export { communityRepository } from '@/groups/communities/communityRepository';
export { groupRepository } from '@/groups/groupRepository';
export { useGroupStore } from '@/groups/groupStore';
export { followGroup } from '@/groups/groupSync';
export { pickAvatarDataUri } from '@/groups/pickAvatar';
export { cleanUpAccountFiles } from '@/media/accountFiles';
export { uploadEncryptedBytes } from '@/media/extensionMedia';
export { mediaRepository } from '@/media/mediaRepository';
export { markVoicePlayed, sendMediaMessage, voiceRecordingToMedia } from '@/media/mediaSender';
export { rememberEmoji, useRecentEmoji } from '@/media/pickers/emoji/recentEmoji';
export { gifService } from '@/media/pickers/gifs/gifService';
export { stickerService } from '@/media/pickers/stickers/stickerService';
export { useStickerStore } from '@/media/pickers/stickers/stickerStore';
export {
  forgetStoredRecordings,
  keepRecording,
  keptRecordings,
} from '@/media/voice/keptRecordings';
export { serverTypeFor } from '@/messages/format/payload';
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
export { isFinalRefusal, postMessage } from '@/messages/sending/postMessage';
export { messagingStore } from '@/messages/stored/messagingStore';
export { getSodium } from '@/platform/crypto/sodium';
export { openDatabase } from '@/platform/storage/database';
export { cacheFolder, documentFolder, fileAt } from '@/platform/storage/files';
export { keyValueStore } from '@/platform/storage/keyValueStore';
export { secureStorage } from '@/platform/storage/secureStorage';
export { startAccountServices } from '@/shell/accountServices';
export { eraseDevice } from '@/shell/settings/eraseDevice';
export { chooseBackend } from '@/spaces/backend/chooseBackend';
export * as attachmentFiles from '@/spaces/backend/files/attachmentFiles';
export { spaceFiles } from '@/spaces/backend/files/spaceFiles';
export { createLocalSpacesBackend } from '@/spaces/backend/local/localSpacesBackend';
export { useSpacesPrefs } from '@/spaces/backend/spacesPrefs';
export { startSpaces } from '@/spaces/backend/startSpaces';
export { useSpacesStore } from '@/spaces/backend/store/spacesStore';
export { useUnsent } from '@/spaces/backend/unsentStore';
export { useMediaShelf } from '@/spaces/channel/media/mediaShelf';
export { startStoriesLive } from '@/stories/storiesLive';
export { useStoriesStore } from '@/stories/storiesStore';
export { downloadStoryMedia } from '@/stories/storyMedia';
export { reactToStory, replyToStory } from '@/stories/storyMessages';
export { storyRepository } from '@/stories/storyRepository';
