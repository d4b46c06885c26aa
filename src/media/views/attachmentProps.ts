import type { MessageRecord } from '@/core/storage/messageRecord';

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
