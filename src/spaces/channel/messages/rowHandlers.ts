import type { SpaceMessage } from '../../model/message';
import { useSpacesStore } from '../../state/spacesStore';

/**
 * Callbacks of a message row. Always pass the same object, because a new one would render every row
 * again.
 */
export interface RowHandlers {
  onActions(message: SpaceMessage): void;
  onReply(message: SpaceMessage): void;
  onPickReaction(message: SpaceMessage): void;
  onCreateThread(message: SpaceMessage): void;
  onOpenThread(threadId: string): void;
  onPressUser(userId: string): void;
  onPressChannel(channelId: string): void;
  onJumpTo(messageId: string): void;
}

export const QUICK_REACTIONS = ['👍', '😂', '🔥', '❤️', '😮', '😭'];

/** Adds the person's reaction, or removes it. */
export const toggleReaction = ({ id, channelId }: SpaceMessage, emoji: string) =>
  useSpacesStore.getState().run((backend) => backend.toggleReaction(id, channelId, emoji));
