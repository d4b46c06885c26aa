import { compareDesc } from '@/messages/format/times';
import type { StoryRecord } from '../storyRecord';

/** When the stories that were viewed on this device expire, by story id. */
export type SeenMarks = Record<string, string>;

/** The live stories of one other person. */
export interface StoryGroup {
  userId: string;
  /** Empty if the name is unknown. */
  displayName: string;
  /** Oldest first. */
  stories: StoryRecord[];
  latest: StoryRecord;
  hasUnseen: boolean;
  muted: boolean;
}

export const TRAY_SECTIONS = ['unseen', 'seen', 'muted'] as const;
export type TraySection = (typeof TRAY_SECTIONS)[number];

export const myStories = (stories: StoryRecord[]): StoryRecord[] =>
  stories.filter(({ isOwn }) => isOwn).sort(oldestFirst);

/** Groups the stories of others by author, in the order of the tray. */
export function storyGroups(
  stories: StoryRecord[],
  seen: SeenMarks,
  mutedUserIds: string[],
): StoryGroup[] {
  const groups = new Map<string, StoryGroup>();
  for (const story of stories.filter(({ isOwn }) => !isOwn).sort(oldestFirst)) {
    const earlier = groups.get(story.authorId);
    groups.set(story.authorId, {
      userId: story.authorId,
      displayName: story.authorName,
      stories: [...(earlier?.stories ?? []), story],
      latest: story,
      hasUnseen: earlier?.hasUnseen || !seen[story.id],
      muted: mutedUserIds.includes(story.authorId),
    });
  }
  return orderTray([...groups.values()]);
}

const oldestFirst = (one: StoryRecord, other: StoryRecord) =>
  compareDesc(other.createdAt, one.createdAt);

function orderTray(groups: StoryGroup[]): StoryGroup[] {
  const rankOf = (group: StoryGroup) => TRAY_SECTIONS.indexOf(traySection(group));
  return [...groups].sort(
    (one, other) =>
      rankOf(one) - rankOf(other) ||
      compareDesc(one.latest.createdAt, other.latest.createdAt) ||
      one.userId.localeCompare(other.userId),
  );
}

export function traySection({ muted, hasUnseen }: StoryGroup): TraySection {
  if (muted) return 'muted';
  return hasUnseen ? 'unseen' : 'seen';
}

/**
 * Returns the story with which an author's stories start to play. If all were seen, they start
 * again with the first.
 */
export const firstUnseenIndex = (stories: StoryRecord[], seen: SeenMarks): number =>
  Math.max(
    0,
    stories.findIndex(({ id }) => !seen[id]),
  );
