import { isNumber, isObject, isOneOf } from '@/messages/format/untrusted';

/** A channel as the signed-in person sees it. */
export interface ChannelSummary {
  id: string;
  /** Without "@". A channel's handle never changes. */
  handle: string;
  name: string;
  description: string | null;
  avatarData: string | null;
  visibility: 'public' | 'private';
  followerCount: number;
  /** Null for people who don't run the channel. */
  myRole: 'owner' | 'admin' | null;
  isFollowing: boolean;
  muted: boolean;
}

export interface ChannelPost {
  id: string;
  channelId: string;
  body: string | null;
  /** Path of the post's image in the storage bucket. */
  mediaPath: string | null;
  reactionCounts: ReactionCounts;
  /** The signed-in person's reaction, which is also part of the counts. */
  myReaction: string | null;
  /** Unique within a channel. */
  createdAt: string;
  editedAt: string | null;
}

/** How often each emoji was chosen, always at least once. */
export type ReactionCounts = Record<string, number>;

export const HANDLE_RE = /^[a-z0-9_]{3,32}$/;
export const MAX_POST_LENGTH = 4096;
export const CHANNEL_REACTIONS = ['👍', '❤️', '😂', '😮', '😢', '🙏'];
const IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/webp', 'image/gif'] as const;
export type ImageType = (typeof IMAGE_TYPES)[number];

export const isValidHandle = (handle: string): boolean => HANDLE_RE.test(handle);

/** Turns typed text into one that has only the characters of a handle. */
export const normalizeHandle = (text: string): string =>
  text
    .trim()
    .replace(/^@+/, '')
    .toLowerCase()
    .replace(/[\s-]+/g, '_')
    .replace(/[^a-z0-9_]/g, '')
    .slice(0, 32);

export function suggestHandle(name: string): string {
  const handle = normalizeHandle(name).replace(/_+/g, '_').replace(/^_|_$/g, '');
  return handle.length >= 3 ? handle : `${handle}_channel`;
}

/** Shortens a count to a text such as "999", "1.2K" or "25M". Always rounds down. */
export function formatCount(count: number): string {
  if (!Number.isFinite(count) || count < 0) return '0';
  if (count < 1000) return String(Math.floor(count));
  const [unit, letter] = count < 1_000_000 ? [1000, 'K'] : [1_000_000, 'M'];
  const tenths = Math.floor((count * 10) / unit);
  return `${tenths < 100 ? tenths / 10 : Math.floor(tenths / 10)}${letter}`;
}

export function parseReactionCounts(value: unknown): ReactionCounts {
  const entries = Object.entries(isObject(value) ? value : {});
  return Object.fromEntries(
    entries.flatMap(([emoji, count]) =>
      emoji.length <= 16 && isNumber(count, 1) ? [[emoji, count]] : [],
    ),
  );
}

/** Returns the counts after a person changes their reaction. Null means no reaction. */
export function applyReactionChange(
  counts: ReactionCounts,
  from: string | null,
  to: string | null,
): ReactionCounts {
  const changed = { ...counts };
  if (from) changed[from] = (changed[from] ?? 0) - 1;
  if (to) changed[to] = (changed[to] ?? 0) + 1;
  return parseReactionCounts(changed);
}

/** The most frequent first. */
export const sortedReactions = (counts: ReactionCounts): { emoji: string; count: number }[] =>
  Object.entries(counts)
    .map(([emoji, count]) => ({ emoji, count }))
    .sort((first, second) => second.count - first.count || first.emoji.localeCompare(second.emoji));

/** Returns each post once, the newest first. The backend's times can be compared as strings. */
export const mergePosts = (existing: ChannelPost[], incoming: ChannelPost[]): ChannelPost[] =>
  [...new Map([...existing, ...incoming].map((post) => [post.id, post])).values()].sort(
    (first, second) => (first.createdAt < second.createdAt ? 1 : -1),
  );

/**
 * Returns one of the four types that the bucket accepts. The phone's picker converts all others to
 * JPEG.
 */
export const imageTypeOf = (mimeType?: string): ImageType =>
  isOneOf(mimeType, IMAGE_TYPES) ? mimeType : 'image/jpeg';

export const channelMediaPath = (
  channelId: string,
  mimeType: ImageType,
  randomId: string,
): string => `${channelId}/${randomId}.${mimeType.replace('image/', '').replace('jpeg', 'jpg')}`;
