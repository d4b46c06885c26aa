/*
 * Draws the direction arrow and the avatar that the call rows, the details pane and the recent
 * people share.
 */
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import { useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Icon } from '@/ui/icons/Icon';
import { groupOf } from './historyRules';

export function DirectionArrow({ direction }: Pick<CallLogEntry, 'direction'>) {
  const { c } = useTheme();
  const color = { missed: c.danger, incoming: c.success, outgoing: c.accentText }[direction];
  // Missed and incoming calls have the same arrow and differ only in colour.
  return <Icon name={direction === 'outgoing' ? 'arrowOut' : 'arrowIn'} size={15} color={color} />;
}

/** Groups have the same avatar as in the chat list. */
export function PeerAvatar(props: { entry: CallLogEntry; size: number; square?: boolean }) {
  const { entry, size, square } = props;
  // A group is drawn square even when the caller doesn't ask for it.
  const isGroup = groupOf(entry) !== null;
  return (
    <Avatar
      name={entry.peerName}
      size={size}
      square={square || isGroup}
      icon={isGroup ? 'users' : undefined}
    />
  );
}
