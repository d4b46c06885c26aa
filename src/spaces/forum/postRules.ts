/*
 * Holds the forum's rules for which posts are shown, in what order, and how tags are chosen and
 * labelled.
 */
import type { ForumTag, SpaceChannel } from '../model/channel';

export type PostOrder = 'activity' | 'created';

const MOST_TAGS = 5;

/** Filters and sorts the threads of a forum, which are sorted by latest activity. */
export function shownPosts(posts: SpaceChannel[], tagId: string | null, order: PostOrder) {
  // `filter` makes a new array, so the sort below leaves the caller's list untouched.
  const tagged = posts.filter(({ appliedTags }) => !tagId || appliedTags?.includes(tagId));
  if (order === 'activity') return tagged;
  return tagged.sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt));
}

/**
 * A sixth tag is appended and cut off again.
 */
export const withTagToggled = (tagIds: string[], tagId: string): string[] =>
  tagIds.includes(tagId)
    ? tagIds.filter((id) => id !== tagId)
    : [...tagIds, tagId].slice(0, MOST_TAGS);

export const tagTitle = ({ emoji, name }: ForumTag): string => (emoji ? `${emoji} ${name}` : name);
