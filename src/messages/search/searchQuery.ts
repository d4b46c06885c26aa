import { IS_LIVE, MESSAGE_SELECT } from '@/core/storage/messageRows';
import { replaceSpellings } from '@/core/storage/searchIndex';
import type { Value } from '@/platform/storage/database';
import { tokenize } from './searchRules';

export interface SearchOptions {
  /** Missing to search all conversations. */
  conversationId?: string;
  limit?: number;
}

export const MIN_QUERY_LENGTH = 2;
/**
 * Skips messages of groups that were left, because they cannot be opened. The plus keeps SQLite
 * from searching chat by chat.
 */
const IS_IN_A_LISTED_CHAT = '+m.conversation_id IN (SELECT id FROM conversations_cache)';

/** Whether a query is long enough and has words to search for. */
export const isSearchable = (query: string): boolean =>
  query.trim().length >= MIN_QUERY_LENGTH && tokenize(query).length > 0;

/** Finds messages that contain, for each term, a word that starts with it. */
export const buildFtsQuery = (query: string): string | null =>
  isSearchable(query)
    ? tokenize(query)
        .map((term) => `"${term}"*`)
        .join(' ')
    : null;

export const escapeLike = (text: string): string => text.replace(/[\\%_]/g, '\\$&');

export const buildLikePatterns = (query: string): string[] =>
  isSearchable(query) ? tokenize(query).map((term) => `%${escapeLike(term)}%`) : [];

/**
 * Returns null when there is nothing to search for. `fts` is whether the full-text index can be
 * used.
 */
export function buildSearchSql(
  query: string,
  {
    conversationId,
    limit,
    nowIso,
    fts,
  }: SearchOptions & { limit: number; nowIso: string; fts: boolean },
): { sql: string; params: Value[] } | null {
  const ftsQuery = buildFtsQuery(query);
  if (!ftsQuery) return null;
  const patterns = fts ? [] : buildLikePatterns(query);
  const isLike = () => `lower(${replaceSpellings()('m.content')}) LIKE ? ESCAPE '\\'`;
  const found = fts
    ? 'messages_fts f JOIN messages m ON m.rowid = f.rowid WHERE f.messages_fts MATCH ?'
    : `messages m WHERE ${patterns.map(isLike).join(' AND ')}`;
  return {
    // Selects the rows first and reads the messages after that. Sorting whole messages takes
    // several times as long.
    sql: `${MESSAGE_SELECT}
      WHERE m.rowid IN (
        SELECT m.rowid FROM ${found}
          AND m.revoked_at IS NULL AND m.message_type <> 'unavailable' AND ${IS_LIVE}
          AND ${conversationId ? 'm.conversation_id = ?' : IS_IN_A_LISTED_CHAT}
        ORDER BY m.created_at DESC
        LIMIT ?
      )
      ORDER BY m.created_at DESC`,
    params: [
      ...(fts ? [ftsQuery] : patterns),
      nowIso,
      ...(conversationId ? [conversationId] : []),
      limit,
    ],
  };
}
