/** Counts UTF-16 units, after trimming. */
export const MAX_MESSAGE_LENGTH = 4000;
export const MESSAGE_PAGE_SIZE = 50;

/** "system" is the welcome of a new space; "join" has no text, and its author has joined. */
export type SpaceMessageKind = 'default' | 'reply' | 'system' | 'join';

export interface SpaceMessage {
  id: string;
  channelId: string;
  spaceId: string;
  authorId: string;
  kind: SpaceMessageKind;
  /** Markup, or one media token. */
  content: string;
  replyToId?: string | null;
  /** The thread that was started from this message. */
  threadId?: string | null;
  mentions: string[];
  mentionRoles: string[];
  mentionEveryone: boolean;
  attachments: SpaceAttachment[];
  reactions: SpaceReaction[];
  pinned: boolean;
  createdAt: string;
  editedAt?: string | null;
  encrypted?: boolean;
  /** This device can't decrypt the message, and `content` says so. */
  locked?: boolean;
  /**
   * For own messages from a server: the id that the message had on the sending device until it was
   * stored.
   */
  nonce?: string | null;
  /** `pending` and `failed` are only set on the sending device. */
  pending?: boolean;
  failed?: boolean;
}

export interface SpaceAttachment {
  id: string;
  name: string;
  mime: string;
  size?: number;
  /** The address of a file on this device until the file is uploaded. */
  url: string;
  width?: number;
  height?: number;
  enc?: AttachmentKey;
}

/** Decrypts a file. It is only sent inside encrypted content. */
export interface AttachmentKey {
  key: string;
  nonce: string;
}

export interface SpaceReaction {
  emoji: string;
  /** Never empty. */
  userIds: string[];
}

/** A file or folder in a space's files. */
export interface SpaceFile {
  id: string;
  spaceId: string;
  parentId?: string | null;
  isFolder: boolean;
  name: string;
  mime: string;
  size: number;
  url?: string | null;
  enc?: AttachmentKey;
  /** This device can't decrypt the name and the file's key. */
  locked?: boolean;
  /** The channel and the message with which the file was shared, if any. */
  channelId?: string | null;
  messageId?: string | null;
  uploaderId: string;
  createdAt: string;
}

export interface ReadState {
  channelId: string;
  lastReadMessageId?: string | null;
  mentionCount: number;
  /** From a server: the time up to which `mentionCount` includes all messages. */
  countedUntil?: string;
}

export type NotificationLevel = 'all' | 'mentions' | 'nothing';

export interface NotificationSetting {
  spaceId: string;
  /** Missing in the setting for the whole space. */
  channelId?: string | null;
  /** Missing if the channel uses the space's level. */
  level?: NotificationLevel | null;
  mutedUntil?: string | null;
}

type Essentials = 'id' | 'channelId' | 'spaceId' | 'authorId' | 'content' | 'createdAt';

/** Creates a message, with defaults for the fields that are missing. */
export const messageOf = (
  fields: Pick<SpaceMessage, Essentials> & Partial<SpaceMessage>,
): SpaceMessage => ({
  kind: fields.replyToId ? 'reply' : 'default',
  replyToId: null,
  mentions: [],
  mentionRoles: [],
  mentionEveryone: false,
  attachments: [],
  reactions: [],
  pinned: false,
  ...fields,
});

/** Oldest first. */
export const sortMsgs = (messages: SpaceMessage[]): SpaceMessage[] =>
  [...messages].sort((a, b) =>
    a.createdAt < b.createdAt ? -1 : Number(a.createdAt > b.createdAt),
  );

export function withReactionToggled(
  reactions: SpaceReaction[],
  emoji: string,
  userId: string,
): SpaceReaction[] {
  if (!reactions.some((reaction) => reaction.emoji === emoji))
    return [...reactions, { emoji, userIds: [userId] }];
  return reactions.flatMap((reaction) => {
    if (reaction.emoji !== emoji) return reaction;
    const others = reaction.userIds.filter((id) => id !== userId);
    const userIds = others.length < reaction.userIds.length ? others : [...others, userId];
    return userIds.length > 0 ? { emoji, userIds } : [];
  });
}

export const readUpTo = (channelId: string, lastReadMessageId: string): ReadState => ({
  channelId,
  lastReadMessageId,
  mentionCount: 0,
});

export const withMention = (channelId: string, read: ReadState | undefined): ReadState => ({
  ...read,
  channelId,
  mentionCount: (read?.mentionCount ?? 0) + 1,
});

/** Replaces the earlier setting for the same space or channel. */
export const withNotificationSetting = (
  settings: NotificationSetting[],
  setting: NotificationSetting,
): NotificationSetting[] => [
  ...settings.filter(
    ({ spaceId, channelId = null }) =>
      spaceId !== setting.spaceId || channelId !== (setting.channelId ?? null),
  ),
  setting,
];
