import type { Connection } from '@/platform/storage/database';

/**
 * Times after which messages may be missing from a snapshot, by conversation and in order. Messages
 * that this device could not decrypt are not in a snapshot, so each of them leaves a gap.
 */
export type Gaps = Record<string, string[]>;

export async function readGaps(connection: Connection): Promise<Gaps> {
  const rows = await connection.all<{ chat: string; at: string }>(
    `WITH spans AS (
      SELECT conversation_id, since, until FROM known_history
      UNION ALL SELECT conversation_id, since, until FROM earlier_history
    )
    SELECT conversation_id AS chat, at FROM (
      SELECT conversation_id, until AS at FROM spans
      UNION SELECT conversation_id, (
        SELECT max(created_at) FROM messages
        WHERE conversation_id = spans.conversation_id AND created_at < since
      ) FROM spans
      UNION SELECT conversation_id, created_at FROM messages
        WHERE message_type = 'unavailable' AND deleted_at IS NULL
    )
    WHERE at IS NOT NULL ORDER BY at`,
  );
  const gaps: Gaps = {};
  for (const { chat, at } of rows) {
    const times = gaps[chat];
    if (times) times.push(at);
    else gaps[chat] = [at];
  }
  return gaps;
}

/** Messages with the same number have no gap between them. */
export function countGapsBefore(at: string, gaps: string[] = []): number {
  let [low, high] = [0, gaps.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((gaps[middle] ?? '') < at) low = middle + 1;
    else high = middle;
  }
  return low;
}
