/*
 * Joins a message's author, preview and time into one sentence for screen readers.
 */
import { useMemberDisplay } from '../../kit/useMemberDisplay';
import type { SpaceMessage } from '../../model/message';
import { usePreview } from '../content/usePreview';
import { useFormatTime } from '../formatTime';

/** The author, text and time of a message, for screen readers. */
export function useSpokenMessage(message: SpaceMessage): string {
  const { spaceId, authorId, content, attachments, createdAt } = message;
  const { name } = useMemberDisplay(spaceId, authorId);
  // A message without text is read by its first attachment's name. Without either, just the name
  // and time remain, with no stray comma.
  const preview = usePreview(spaceId, content) || attachments[0]?.name;
  const time = useFormatTime()(createdAt);
  return `${name}: ${preview ? `${preview}, ` : ''}${time}`;
}
