import { useMemberDisplay } from '../../kit/useMemberDisplay';
import type { SpaceMessage } from '../../model/message';
import { usePreview } from '../content/usePreview';
import { useFormatTime } from '../formatTime';

/** Who wrote what and when, for people who hear it. */
export function useSpokenMessage(message: SpaceMessage): string {
  const { spaceId, authorId, content, attachments, createdAt } = message;
  const { name } = useMemberDisplay(spaceId, authorId);
  const preview = usePreview(spaceId, content) || attachments[0]?.name;
  const time = useFormatTime()(createdAt);
  return `${name}: ${preview ? `${preview}, ` : ''}${time}`;
}
