import { type SpaceMessage, sortMsgs } from './message';
import type { SpaceUser } from './space';

const MAX_FOUND = 50;

/** "from:asha lunch" asks for "lunch" by authors with "asha" in their name. Both in lower case, or empty. */
export function parseSearchQuery(query: string): { from: string; text: string } {
  const lowered = query.toLowerCase();
  const [filter = '', from = ''] = /from:(\S+)/.exec(lowered) ?? [];
  return { from, text: lowered.replace(filter, '').trim() };
}

/** The newest that answer the query, newest first. */
export function findMessages(
  messages: SpaceMessage[],
  users: Record<string, SpaceUser>,
  query: string,
): SpaceMessage[] {
  const { from, text } = parseSearchQuery(query);
  if (!from && !text) return [];
  const found = messages.filter(({ authorId, content }) => {
    const { username = '', displayName = '' } = users[authorId] ?? {};
    const isByWanted = [username, displayName].some((name) => name.toLowerCase().includes(from));
    return isByWanted && content.toLowerCase().includes(text);
  });
  return sortMsgs(found).reverse().slice(0, MAX_FOUND);
}
