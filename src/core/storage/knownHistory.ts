import type { Connection } from '@/platform/database';

/** The part of a conversation of which this device has read every row, without a gap. */
export interface KnownHistory {
  /** Empty when the conversation is known from its beginning. */
  since: string;
  until: string;
  /** What is not newer was cleared here and never comes back. */
  clearedAt: string | null;
}

/** Null when the conversation was never read. */
export const readKnownHistory = (
  connection: Connection,
  conversationId: string,
): Promise<KnownHistory | null> =>
  connection.first<KnownHistory>(
    `SELECT since, until, cleared_at AS clearedAt FROM known_history WHERE conversation_id = ?`,
    [conversationId],
  );

export async function saveKnownHistory(
  connection: Connection,
  conversationId: string,
  { since, until, clearedAt }: KnownHistory,
): Promise<void> {
  await connection.run('REPLACE INTO known_history VALUES (?, ?, ?, ?)', [
    conversationId,
    since,
    until,
    clearedAt,
  ]);
}

/** The times of the oldest and the newest message that came with a transfer or from a backup. */
export async function readImportedTimes(
  connection: Connection,
  conversationId: string,
  before = '9',
): Promise<{ oldest: string; newest: string } | null> {
  const times = await connection.first<{ oldest: string | null; newest: string }>(
    `SELECT min(created_at) AS oldest, max(created_at) AS newest FROM messages
    WHERE conversation_id = ? AND created_at < ? AND status NOT IN ('sending', 'failed')`,
    [conversationId, before],
  );
  return times?.oldest ? { oldest: times.oldest, newest: times.newest } : null;
}
