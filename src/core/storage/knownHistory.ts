import type { Connection } from '@/platform/storage/database';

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

/** Until when these conversations have been read, or all of them; by id. */
export async function readKnownTimes(
  connection: Connection,
  ids?: string[],
): Promise<Map<string, string>> {
  const rows = await connection.all<{ id: string; until: string }>(
    `SELECT conversation_id AS id, until FROM known_history
    ${ids ? 'WHERE conversation_id IN (SELECT value FROM json_each(?))' : ''}`,
    ids && [JSON.stringify(ids)],
  );
  return new Map(rows.map(({ id, until }) => [id, until]));
}

/** Of those among these conversations that were cleared, by id. */
export async function readClearingTimes(
  connection: Connection,
  ids: string[],
): Promise<Map<string, string>> {
  const rows = await connection.all<{ id: string; at: string }>(
    `SELECT conversation_id AS id, cleared_at AS at FROM known_history
    WHERE conversation_id IN (SELECT value FROM json_each(?)) AND cleared_at IS NOT NULL`,
    [JSON.stringify(ids)],
  );
  return new Map(rows.map(({ id, at }) => [id, at]));
}

/** @param times until when conversations have been read now, by id */
export async function advanceKnownTimes(
  connection: Connection,
  times: Record<string, string>,
): Promise<void> {
  await connection.run(
    `UPDATE known_history SET until = mark.value FROM json_each(?) AS mark
    WHERE conversation_id = mark.key AND until < mark.value`,
    [JSON.stringify(times)],
  );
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

/** For a device that is there since `linkedAt`: nothing older was written for it. */
export async function beginKnownHistory(
  connection: Connection,
  conversationId: string,
  linkedAt: string,
): Promise<void> {
  await knowImported(connection, conversationId, linkedAt);
  await connection.run(
    'INSERT OR IGNORE INTO known_history (conversation_id, since, until) VALUES (?, ?, ?)',
    [conversationId, linkedAt, linkedAt],
  );
}

export async function clearKnownHistory(
  connection: Connection,
  conversationId: string,
): Promise<void> {
  await knowImported(connection, conversationId);
  await connection.run(
    "UPDATE known_history SET since = '', cleared_at = until WHERE conversation_id = ?",
    [conversationId],
  );
}

/** What came with a transfer or from a backup is known; what lies behind it may be missing. */
async function knowImported(connection: Connection, conversationId: string, before = '9') {
  await connection.run(
    `INSERT OR IGNORE INTO known_history (conversation_id, since, until)
    SELECT conversation_id, min(created_at), max(created_at) FROM messages
    WHERE conversation_id = ? AND created_at < ? AND status NOT IN ('sending', 'failed')
    GROUP BY conversation_id`,
    [conversationId, before],
  );
}
