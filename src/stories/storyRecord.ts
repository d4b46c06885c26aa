import type { StoryPayload } from './storyPayload';

/** A live story. All times are ISO texts. */
export interface StoryRecord {
  id: string;
  authorId: string;
  /** Empty when it is not known. */
  authorName: string;
  authorDeviceId: string;
  createdAt: string;
  expiresAt: string;
  isOwn: boolean;
  /** Null when this device cannot read it; `error` says why. */
  payload: StoryPayload | null;
  error?:
    | 'This story was shared before this device was linked.'
    | "This story couldn't be decrypted.";
  allowReplies: boolean;
}
