import type { SpaceMessage } from '../../model/message';
import { useSpacesStore } from '../../state/spacesStore';

/** What a row asks of its channel. The same object all along, or every row would be drawn again. */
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

/** Gives the person's reaction, or takes it back. */
export const toggleReaction = ({ id, channelId }: SpaceMessage, emoji: string) =>
  useSpacesStore.getState().run((backend) => backend.toggleReaction(id, channelId, emoji));
