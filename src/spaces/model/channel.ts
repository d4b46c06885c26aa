import { generateUUID } from '@/core/backend';
import type { PermissionBits } from './permissions';

export type ThreadType = 'public_thread' | 'private_thread';
export type SpaceChannelType =
  'category' | 'text' | 'announcement' | 'forum' | 'voice' | 'stage' | ThreadType;

/** A channel, a category or a thread. */
export interface SpaceChannel {
  id: string;
  spaceId: string;
  type: SpaceChannelType;
  /** The id of a channel's category, or of a thread's channel. */
  parentId?: string | null;
  name: string;
  topic?: string | null;
  /** The place among the channels with the same parent. */
  position: number;
  /** Always empty for threads, which use those of their channel. */
  overwrites: PermissionOverwrite[];
  /** The overwrites are a copy of the category's, and change with them. */
  synced?: boolean;
  /** 0 means no limit. */
  userLimit?: number;
  bitrate?: number;
  slowmodeSec?: number;
  nsfw?: boolean;
  createdAt: string;
  lastActivityAt: string;
  lastMessageId?: string | null;

  // Forums
  tags?: ForumTag[];
  requireTag?: boolean;

  // Threads
  ownerId?: string;
  appliedTags?: string[];
  messageCount?: number;
  /** For forum posts: rises when somebody edits or deletes a message in the post. */
  revision?: number;
  starterMessageId?: string | null;
  locked?: boolean;
  archived?: boolean;
}

export const FOR_ROLE = 0;
export const FOR_MEMBER = 1;

export interface PermissionOverwrite {
  type: typeof FOR_ROLE | typeof FOR_MEMBER;
  /** The id of the role or the person. */
  id: string;
  allow: PermissionBits;
  deny: PermissionBits;
}

export interface ForumTag {
  id: string;
  name: string;
  emoji?: string | null;
}

export const DEFAULT_BITRATE = 64_000;

const THREADS: readonly SpaceChannelType[] = ['public_thread', 'private_thread'];
export const TEXT_LIKE: readonly SpaceChannelType[] = ['text', 'announcement', 'forum', ...THREADS];
export const VOICE_LIKE: readonly SpaceChannelType[] = ['voice', 'stage'];

export const isThread = (type: SpaceChannelType): boolean => THREADS.includes(type);
export const isTextLike = (type: SpaceChannelType): boolean => TEXT_LIKE.includes(type);
export const isVoiceLike = (type: SpaceChannelType): boolean => VOICE_LIKE.includes(type);

/**
 * Text channels get names like "looking-for-group", in any script. Returns "" if no letters are
 * left.
 */
export function channelNameFor(type: SpaceChannelType, typed: string): string {
  const name = typed.trim();
  if (!isTextLike(type)) return name;
  return name
    .toLowerCase()
    .replace(/\s+/g, '-')
    .replace(/[^a-z0-9_\u00c0-\uffff-]/g, '');
}

/**
 * Replaces the overwrite for the same role or person. A permission that is both allowed and denied
 * is allowed. An overwrite without any permission is only removed.
 */
export function withOverwrite(
  overwrites: PermissionOverwrite[],
  { type, id, allow, deny }: PermissionOverwrite,
): PermissionOverwrite[] {
  const others = overwrites.filter((other) => other.type !== type || other.id !== id);
  return allow | deny ? [...others, { type, id, allow, deny: deny & ~allow }] : others;
}

/** Creates tags from emojis by tag name. */
export const newForumTags = (emojis: Record<string, string>): ForumTag[] =>
  Object.entries(emojis).map(([name, emoji]) => ({ id: generateUUID(), name, emoji }));
