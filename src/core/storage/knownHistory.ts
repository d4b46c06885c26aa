import type { Connection } from '@/platform/database';

/** The part of a conversation of which this device has read every row, without a gap. */
export interface KnownHistory {
  /** Empty when the conversation is known from its beginning. */
  since: string;
  until: string;
  /** What is not newer was cleared here and never comes back. */
  clearedAt: string | null;
}

/** Null when nothing of the conversation has come yet. */
export async function readKnownHistory(
  connection: Connection,
  conversationId: string,
): Promise<KnownHistory | null> {
  const known = await connection.first<KnownHistory>(
    `SELECT since, until, cleared_at AS clearedAt FROM known_history WHERE conversation_id = ?`,
    [conversationId],
  );
  if (known) return known;
  // Messages from another device or a backup: what came before and after them is missing.
  // Notices do not count, because those of groups have a history of their own.
  const stored = await connection.first<{ since: string | null; until: string }>(
    `SELECT min(created_at) AS since, max(created_at) AS until FROM messages
    WHERE conversation_id = ? AND status NOT IN ('sending', 'failed') AND message_type <> 'system'`,
    [conversationId],
  );
  return stored?.since ? { since: stored.since, until: stored.until, clearedAt: null } : null;
}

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
