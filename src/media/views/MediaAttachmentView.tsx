import type { MessageRecord } from '@/core/storage/messageRecord';
import { DocumentAttachment } from './DocumentAttachment';
import { VisualAttachment } from './VisualAttachment';

export interface AttachmentProps {
  type: 'image' | 'video' | 'document';
  media: NonNullable<MessageRecord['media']>;
  /** The words that came with it. */
  caption?: string;
  isOwn: boolean;
  /** Makes photos and videos larger, where there is room. */
  scale?: number;
  /** Who sent it and when, for the full screen. */
  viewerName?: string;
  viewerDate?: string;
  onLongPress?: () => void;
}

/** A photo, video or document in its message, from where it opens. */
export function MediaAttachmentView(props: AttachmentProps) {
  const Attachment = props.type === 'document' ? DocumentAttachment : VisualAttachment;
  return <Attachment key={props.media.mediaId} {...props} />;
}
