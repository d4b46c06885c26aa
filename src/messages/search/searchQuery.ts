import { IS_LIVE, MESSAGE_SELECT } from '@/core/storage/messageRows';
import { replaceSpellings } from '@/core/storage/searchIndex';
import type { Value } from '@/platform/storage/database';
import { tokenize } from './searchRules';

export interface SearchOptions {
  /** Absent: in all of them. */
  conversationId?: string;
  limit?: number;
}

export const MIN_QUERY_LENGTH = 2;
/** A group that was left cannot be opened. The plus keeps SQLite from going through chat by chat. */
const IS_IN_A_LISTED_CHAT = '+m.conversation_id IN (SELECT id FROM conversations_cache)';

/** Asked before each search. */
export const isSearchable = (query: string): boolean =>
  query.trim().length >= MIN_QUERY_LENGTH && tokenize(query).length > 0;

/** Finds messages that have a word with each of these beginnings. */
export const buildFtsQuery = (query: string): string | null =>
  isSearchable(query)
    ? tokenize(query)
        .map((term) => `"${term}"*`)
        .join(' ')
    : null;

export const escapeLike = (text: string): string => text.replace(/[\\%_]/g, '\\$&');

export const buildLikePatterns = (query: string): string[] =>
  isSearchable(query) ? tokenize(query).map((term) => `%${escapeLike(term)}%`) : [];

/** Null when there is nothing to search for. `fts` tells whether the full-text index can be used. */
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
    // Chosen first and read then: sorting whole messages would take several times as long.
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
