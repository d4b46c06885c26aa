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

async function saveKnownHistory(
  connection: Connection,
  conversationId: string,
  { since, until, clearedAt }: KnownHistory,
): Promise<void> {
  await connection.run(
    `REPLACE INTO known_history (conversation_id, since, until, cleared_at)
    VALUES (?, ?, ?, ?)`,
    [conversationId, since, until, clearedAt],
  );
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

/** The chat was cleared at this time on the device from which its history has come. */
export async function adoptClearing(
  connection: Connection,
  conversationId: string,
  clearedAt: string,
): Promise<void> {
  await connection.run(
    `UPDATE known_history SET cleared_at = max(coalesce(cleared_at, ''), ?) WHERE conversation_id = ?`,
    [clearedAt, conversationId],
  );
  await extendKnownHistory(connection, conversationId);
}

/** Counts as known once reading back has come that far: between it and what is known lies a gap. */
export async function adoptImported(
  connection: Connection,
  conversationId: string,
  { since, until }: Pick<KnownHistory, 'since' | 'until'>,
): Promise<void> {
  await connection.run(
    `INSERT INTO imported_history (conversation_id, since, until) VALUES (?, ?, ?)
    ON CONFLICT (conversation_id) DO UPDATE SET since = min(since, excluded.since), until = max(until, excluded.until)`,
    [conversationId, since, until],
  );
  await extendKnownHistory(connection, conversationId);
}

/**
 * Reading back has come to this time; from there it leaps over what was imported or cleared. Gives
 * since when the conversation is known now.
 */
export async function extendKnownHistory(
  connection: Connection,
  conversationId: string,
  reached = '9',
): Promise<string> {
  const known = await readKnownHistory(connection, conversationId);
  if (!known?.since) return '';
  const read = reached < known.since ? reached : known.since;
  const imported = await connection.first<{ since: string }>(
    'SELECT since FROM imported_history WHERE conversation_id = ? AND since < ? AND until >= ?',
    [conversationId, read, read],
  );
  const earliest = imported?.since ?? read;
  const since = earliest <= (known.clearedAt ?? '') ? '' : earliest;
  await saveKnownHistory(connection, conversationId, { ...known, since });
  return since;
}
