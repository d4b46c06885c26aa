/** What the view of a channel is given, whatever its kind. */
export interface ChannelViewProps {
  spaceId: string;
  channelId: string;
  /** Without it there is no back button. */
  onBack?: () => void;
  onOpenThread: (threadId: string) => void;
  /** Without it there is no button for the members. */
  onToggleMembers?: () => void;
  membersOpen?: boolean;
  onPressUser: (userId: string) => void;
  /** After a press on the mention of a channel. */
  onSelectChannel?: (channelId: string) => void;
  /** Something lies over it, so nothing in it counts as read. */
  isCovered?: boolean;
  /** Shown because another channel is gone, in which the person may still be typing. */
  isReplacement?: boolean;
  /** In a side panel. */
  compactHeader?: boolean;
}
