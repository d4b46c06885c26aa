import { foldText, textMatcher } from '@/core/foldText';
import { type SpaceMessage, sortMsgs } from './message';
import type { SpaceUser } from './space';

const MAX_FOUND = 50;

/**
 * "from:asha lunch" finds "lunch" by authors with "asha" in their name. Both results are folded,
 * and empty if missing.
 */
export function parseSearchQuery(query: string): { from: string; text: string } {
  const folded = foldText(query);
  const [filter = '', from = ''] = /from:(\S+)/.exec(folded) ?? [];
  return { from, text: folded.replace(filter, '').trim() };
}

/** The newest messages that match the query, newest first. */
export function findMessages(
  messages: SpaceMessage[],
  users: Record<string, SpaceUser>,
  query: string,
): SpaceMessage[] {
  const { from, text } = parseSearchQuery(query);
  if (!from && !text) return [];
  const [isAuthor, isWanted] = [textMatcher(from), textMatcher(text)];
  const found = messages.filter(({ authorId, content }) => {
    const author = users[authorId];
    return (isAuthor(author?.username) || isAuthor(author?.displayName)) && isWanted(content);
  });
  return sortMsgs(found).reverse().slice(0, MAX_FOUND);
}
