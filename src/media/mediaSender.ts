import { databaseService } from '@/core/storage/databaseService';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { fileAt } from '@/platform/storage/files';
import { isKeptCameraFile } from './camera/keptCameraFiles';
import { mediaCache } from './mediaCache';
import { mediaRepository, type PickedMedia } from './mediaRepository';
import type { OnMediaProgress } from './mediaTransfer';
import type { VoiceRecording } from './voice/keptRecordings';

export interface AttachmentOptions {
  caption?: string;
  replyTo?: MessageRecord | null;
}

/** Gives the message, which has the status "failed" when only its file has arrived. */
export async function sendMediaMessage(
  conversationId: string,
  picked: PickedMedia,
  { caption, replyTo, onProgress }: AttachmentOptions & { onProgress?: OnMediaProgress } = {},
): Promise<MessageRecord> {
  const { kind, uri } = picked;
  const media = await mediaRepository.uploadEncrypted(picked, conversationId, { onProgress });
  const localUri = await mediaRepository.rememberSent(media, uri);
  // What stayed where the picker has left it would outlive the message. Until that is stored, there
  // is no other copy of a recording or of what the camera has taken.
  const isOurs = kind === 'voice' || isKeptCameraFile(picked) || mediaCache.isScratch(uri);
  const dropOriginal = () =>
    fileAt(uri)
      .delete()
      .catch(() => {});
  return useMessagesStore.getState().send(
    conversationId,
    { t: 'media', kind, media, caption: caption || undefined },
    {
      id: picked.messageId,
      mediaId: media.mediaId,
      localUri,
      replyTo,
      onStored: isOurs ? dropOriginal : undefined,
    },
  );
}

export const voiceRecordingToMedia = ({ id, ...recording }: VoiceRecording): PickedMedia => ({
  ...recording,
  kind: 'voice',
  messageId: id,
});

/** Remembers, on this device only, that a received voice note was heard. */
export async function markVoicePlayed(message: MessageRecord): Promise<void> {
  if (!message.media || message.media.playedAt) return;
  const media = { ...message.media, playedAt: new Date().toISOString() };
  await databaseService.updateMessageMedia(message.id, media);
  useMessagesStore.getState().upsert(message.conversationId, { ...message, media });
}
