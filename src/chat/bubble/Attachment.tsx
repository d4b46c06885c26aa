import { StyleSheet, View } from 'react-native';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { markVoicePlayed } from '@/media/mediaSender';
import { GifContent } from '@/media/pickers/gifs/GifContent';
import { StickerContent } from '@/media/pickers/stickers/StickerContent';
import { MediaAttachmentView } from '@/media/views/MediaAttachmentView';
import { VoiceNotePlayer } from '@/media/voice/VoiceNotePlayer';
import { isMediaKind } from '@/messages/format/payload';
import { fullTime } from '../timeTexts';

interface AttachmentProps {
  message: MessageRecord;
  wide?: boolean;
  onLongPress: (message: MessageRecord) => void;
}

export function hasAttachment({ messageType, media, revokedAt }: MessageRecord): boolean {
  if (revokedAt) return false;
  const isPicture = messageType === 'sticker' || messageType === 'gif';
  return isPicture || (isMediaKind(messageType) && media !== undefined);
}

/** The photo, video, document, voice note, sticker or GIF of a message. */
export function Attachment({ message, wide, onLongPress }: AttachmentProps) {
  const t = useT();
  const { messageType, media, isOwn, content, senderName, createdAt } = message;
  const showOptions = () => onLongPress(message);
  if (messageType === 'sticker')
    return <StickerContent message={message} onLongPress={showOptions} />;
  if (messageType === 'gif')
    return (
      <View style={styles.picture}>
        <GifContent message={message} onLongPress={showOptions} />
      </View>
    );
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
        onLongPress={showOptions}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  // Fills the bubble but for a narrow edge.
  picture: { marginTop: -4, marginHorizontal: -8, marginBottom: 4 },
});
