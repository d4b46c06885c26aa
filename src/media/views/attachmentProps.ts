import type { MessageRecord } from '@/core/storage/messageRecord';

export interface AttachmentProps {
  type: 'image' | 'video' | 'document';
  media: NonNullable<MessageRecord['media']>;
  /** The text that was sent with the file. */
  caption?: string;
  isOwn: boolean;
  /** Enlarges photos and videos where there is room. */
  scale?: number;
  /** The sender and time, which are shown in full screen. */
  viewerName?: string;
  viewerDate?: string;
  onLongPress?: () => void;
}
