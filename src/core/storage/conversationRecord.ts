import type { MessageStatus, MessageType } from './messageRecord';

/** A chat of this account. All times are ISO texts. */
export interface ConversationRecord {
  id: string;
  conversationType: 'direct' | 'group';
  groupName: string | null;
  /** The other person of a direct chat. */
  otherUser?: ConversationMember;
  /** Doesn't include members who have left. */
  members: ConversationMember[];
  /** Names of members who have left, by user id. Their messages are still shown. */
  formerNames?: Record<string, string>;
  unreadCount: number;
  createdAt: string;
  updatedAt: string;
  pinnedAt: string | null;
  archivedAt: string | null;
  /** A time, or "infinity". */
  mutedUntil?: string | null;
  lastMessage?: LastMessage;
  /**
   * The members' marks when this account left the group. The ticks on own messages stay like that.
   */
  marksAtLeaving?: MemberMarks[];
  /**
   * This account has left the group. Its messages on this device stay readable, and `members` is
   * empty.
   */
  hasLeft?: true;
  /** Shows whether the backend's copy has changed. Missing after a change on this device. */
  version?: number;
}

export interface LastMessage {
  content: string;
  /** The text in the chat list. In groups, it includes the sender. */
  preview: string;
  messageType: MessageType;
  senderName?: string;
  createdAt: string;
  isOwn: boolean;
  /** Only for own messages. */
  status?: MessageStatus;
}

export interface UserSummary {
  id: string;
  username: string;
  displayName: string;
  avatarReference: string | null;
  about: string | null;
}

/** Role in a group or a community. In direct chats, both people are members. */
export type GroupRole = 'owner' | 'admin' | 'member';

export interface ConversationMember extends UserSummary, MemberMarks {
  role: GroupRole;
}

/** Up to when a member has received and read the conversation. */
export interface MemberMarks {
  id: string;
  lastDeliveredAt: string | null;
  lastReadAt: string | null;
}
