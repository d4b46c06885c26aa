/*
 * Chooses the view for what a message carries besides plain text. Extension cards come first
 * because they need no media; after that a message without media shows nothing, voice notes go to
 * their player and the other kinds to the common media view. `Attachment` does not look at
 * `revokedAt` itself, so callers have to ask `hasAttachment` first.
 */
import { StyleSheet, View } from 'react-native';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { ExtensionMessage, isExtensionMessageType } from '@/extensions/ExtensionMessage';
import { useT } from '@/i18n/translate';
import { markVoicePlayed } from '@/media/mediaSender';
import { MediaAttachmentView } from '@/media/views/MediaAttachmentView';
import { VoiceNotePlayer } from '@/media/voice/VoiceNotePlayer';
import { isMediaKind } from '@/messages/format/payload';
import { fullTime } from '../timeTexts';

interface AttachmentProps {
  message: MessageRecord;
  wide?: boolean;
  onLongPress: (message: MessageRecord) => void;
}

/**
 * A deleted message has no attachment, whatever its record still holds. A media kind counts only
 * once `media` is there.
 */
export function hasAttachment({ messageType, media, revokedAt }: MessageRecord): boolean {
  if (revokedAt) return false;
  return isExtensionMessageType(messageType) || (isMediaKind(messageType) && media !== undefined);
}

/** The photo, video, document, voice note, sticker, GIF or card of a message. */
export function Attachment({ message, wide, onLongPress }: AttachmentProps) {
  const t = useT();
  const { messageType, media, isOwn, content, senderName, createdAt } = message;
  const showOptions = () => onLongPress(message);
  if (isExtensionMessageType(messageType))
    return <ExtensionMessage message={message} onLongPress={showOptions} />;
  if (!media || !isMediaKind(messageType)) return null;
  if (messageType === 'voice')
    return (
      <VoiceNotePlayer media={media} isOwn={isOwn} onPlayed={() => markVoicePlayed(message)} />
    );
  // Documents keep the normal padding of the bubble; the other kinds are pulled out towards its
  // edge.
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

/**
 * The bubble pads 12 at the sides and 8 at the top, so these margins leave 4 on each of those
 * edges.
 */
const styles = StyleSheet.create({
  // Fills the bubble except for a narrow edge.
  picture: { marginTop: -4, marginHorizontal: -8, marginBottom: 4 },
});
