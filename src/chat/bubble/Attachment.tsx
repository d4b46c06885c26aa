import { StyleSheet, View } from 'react-native';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { markVoicePlayed } from '@/media/mediaSender';
import { MediaAttachmentView } from '@/media/views/MediaAttachmentView';
import { VoiceNotePlayer } from '@/media/voice/VoiceNotePlayer';
import { isMediaKind } from '@/messages/payload';
import { fullTime } from '../timeTexts';

interface AttachmentProps {
  message: MessageRecord;
  wide?: boolean;
  onLongPress: (message: MessageRecord) => void;
}

export const hasAttachment = ({ messageType, media, revokedAt }: MessageRecord): boolean =>
  isMediaKind(messageType) && media !== undefined && !revokedAt;

/** The photo, video, document or voice note of a message. */
export function Attachment({ message, wide, onLongPress }: AttachmentProps) {
  const t = useT();
  const { messageType, media, isOwn, content, senderName, createdAt } = message;
  if (!media || !isMediaKind(messageType)) return null;
  if (messageType === 'voice')
    return (
      <VoiceNotePlayer media={media} isOwn={isOwn} onPlayed={() => markVoicePlayed(message)} />
    );
  return (
    <View style={messageType !== 'document' && styles.picture}>
      <MediaAttachmentView
        type={messageType}
        media={media}
        caption={content}
        isOwn={isOwn}
        scale={wide ? 1.35 : 1}
        viewerName={isOwn ? t('common.you') : senderName}
        viewerDate={fullTime(createdAt)}
        onLongPress={() => onLongPress(message)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  // Fills the bubble but for a narrow edge.
  picture: { marginTop: -4, marginHorizontal: -8, marginBottom: 4 },
});
