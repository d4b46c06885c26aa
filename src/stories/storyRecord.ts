import type { StoryPayload } from './storyPayload';

/** A live story. All times are ISO texts. */
export interface StoryRecord {
  id: string;
  authorId: string;
  /** Empty if the name is unknown. */
  authorName: string;
  authorDeviceId: string;
  createdAt: string;
  expiresAt: string;
  isOwn: boolean;
  /** Null if this device can't read the story. `error` then says why. */
  payload: StoryPayload | null;
  error?:
    | 'This story was shared before this device was linked.'
    | "This story couldn't be decrypted.";
  allowReplies: boolean;
}
