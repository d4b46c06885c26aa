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

/**
 * Sends a file and returns its message. The message has the status "failed" if only its file was
 * uploaded.
 */
export async function sendMediaMessage(
  conversationId: string,
  picked: PickedMedia,
  { caption, replyTo, onProgress }: AttachmentOptions & { onProgress?: OnMediaProgress } = {},
): Promise<MessageRecord> {
  const { kind, uri } = picked;
  const media = await mediaRepository.uploadEncrypted(picked, conversationId, { onProgress });
  const localUri = await mediaRepository.rememberSent(media, uri);
  // Delete the original file after sending, otherwise it would still exist after its message is
  // deleted. Wait until the message is stored, because there is no other copy of a recording or a
  // camera file.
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

/** Stores that a received voice note was played, on this device only. */
export async function markVoicePlayed(message: MessageRecord): Promise<void> {
  if (!message.media || message.media.playedAt) return;
  const media = { ...message.media, playedAt: new Date().toISOString() };
  await databaseService.updateMessageMedia(message.id, media);
  useMessagesStore.getState().upsert(message.conversationId, { ...message, media });
}
