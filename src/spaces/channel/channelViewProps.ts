/** Props that the views of all channel types share. */
export interface ChannelViewProps {
  spaceId: string;
  channelId: string;
  /** The back button is only shown with this callback. */
  onBack?: () => void;
  onOpenThread: (threadId: string) => void;
  /** The button for the member list is only shown with this callback. */
  onToggleMembers?: () => void;
  membersOpen?: boolean;
  onPressUser: (userId: string) => void;
  /** Called when the mention of a channel is tapped. */
  onSelectChannel?: (channelId: string) => void;
  /** Another view covers the channel, so its messages don't count as read. */
  isCovered?: boolean;
  /**
   * The channel is shown because the last open one is gone. It must not take the focus, because the
   * person may still be typing elsewhere.
   */
  isReplacement?: boolean;
  /** The header is in a side panel. */
  compactHeader?: boolean;
}
