import type { MessageStatus, MessageType } from './messageRecord';

/** A chat of this account. All times are ISO texts. */
export interface ConversationRecord {
  id: string;
  conversationType: 'direct' | 'group';
  groupName: string | null;
  /** The other person of a direct chat. */
  otherUser?: ConversationMember;
  /** Without those who have left. */
  members: ConversationMember[];
  /** Of those who have left, by user id: what they wrote stays. */
  formerNames?: Record<string, string>;
  unreadCount: number;
  createdAt: string;
  updatedAt: string;
  pinnedAt: string | null;
  archivedAt: string | null;
  /** A time, or "infinity". */
  mutedUntil?: string | null;
  lastMessage?: LastMessage;
  /** Of a group that was left: the ticks on own messages stay as they were. */
  marksAtLeaving?: MemberMarks[];
  /** A group in which this account no longer is. What is here stays readable, and has no members. */
  hasLeft?: true;
  /** Tells whether the backend still has it like this. Gone once it has been changed here. */
  version?: number;
}

export interface LastMessage {
  content: string;
  /** The line in the chat list, in groups with the sender. */
  preview: string;
  messageType: MessageType;
  senderName?: string;
  createdAt: string;
  isOwn: boolean;
  /** Of own messages. */
  status?: MessageStatus;
}

export interface UserSummary {
  id: string;
  username: string;
  displayName: string;
  avatarReference: string | null;
  about: string | null;
}

/** Also in communities. In direct chats, both are members. */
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
