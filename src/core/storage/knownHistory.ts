import type { Connection } from '@/platform/storage/database';

/** Later than every time. */
export const END = '9';

/** A part of a conversation without gaps. This device has every message of it that it can have. */
export interface Span {
  /** Empty when the span starts with the conversation. */
  since: string;
  until: string;
}

/** The newest span, and until when this device has read the conversation. */
export interface KnownHistory extends Span {
  /** Messages up to this time were cleared on this device, and never come back. */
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

/** Until when these conversations have been read, by id. Without `ids`, all conversations. */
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

/** When these conversations were cleared, by id. Leaves out conversations that never were. */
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

/**
 * Starts a conversation's history at the time when this device was linked. Older messages were not
 * encrypted for this device.
 */
export async function beginKnownHistory(
  connection: Connection,
  conversationId: string,
  linkedAt: string,
): Promise<void> {
  await connection.run(
    'INSERT OR IGNORE INTO known_history (conversation_id, since, until) VALUES (?, ?, ?)',
    [conversationId, linkedAt, linkedAt],
  );
}

export async function clearKnownHistory(
  connection: Connection,
  conversationId: string,
): Promise<void> {
  // Only needed in the demo, where nothing was ever read from a backend.
  await connection.run(
    `INSERT OR IGNORE INTO known_history (conversation_id, since, until)
    SELECT conversation_id, '', max(created_at) FROM messages
    WHERE conversation_id = ? AND status NOT IN ('sending', 'failed')
    GROUP BY conversation_id`,
    [conversationId],
  );
  await connection.run('UPDATE known_history SET cleared_at = until WHERE conversation_id = ?', [
    conversationId,
  ]);
  await addSpan(connection, conversationId, { since: '', until: END });
}

/** Makes the app read these conversations from the backend again, because messages were lost. */
export async function restartKnownHistory(
  connection: Connection,
  conversationIds: string[],
): Promise<void> {
  const ids = [JSON.stringify(conversationIds)];
  const areThese = 'conversation_id IN (SELECT value FROM json_each(?))';
  await connection.run(`DELETE FROM earlier_history WHERE ${areThese}`, ids);
  await connection.run(`DELETE FROM known_history WHERE cleared_at IS NULL AND ${areThese}`, ids);
  // Messages that were cleared must not come back.
  await connection.run(
    `UPDATE known_history SET since = '', until = cleared_at WHERE ${areThese}`,
    ids,
  );
}

/** Stores when the chat was cleared on the device that its history was copied from. */
export async function adoptClearing(
  connection: Connection,
  conversationId: string,
  clearedAt: string,
): Promise<void> {
  await connection.run(
    `UPDATE known_history SET cleared_at = max(coalesce(cleared_at, ''), ?) WHERE conversation_id = ?`,
    [clearedAt, conversationId],
  );
  await addSpan(connection, conversationId, { since: '', until: clearedAt });
}

/**
 * Adds a span that was read, imported or cleared. Spans are joined only where they overlap, because
 * messages may be missing between two others. Returns the span that now contains the added one.
 */
export async function addSpan(
  connection: Connection,
  conversationId: string,
  span: Span,
): Promise<Span> {
  const joined =
    (await connection.first<Span>(
      `SELECT min(since) AS since, max(until) AS until FROM (
        SELECT ?2 AS since, ?3 AS until
        UNION ALL SELECT since, until FROM earlier_history
          WHERE conversation_id = ?1 AND since <= ?3 AND until >= ?2
      )`,
      [conversationId, span.since, span.until],
    )) ?? span;
  await connection.run(
    'DELETE FROM earlier_history WHERE conversation_id = ? AND since >= ? AND until <= ?',
    [conversationId, joined.since, joined.until],
  );
  // `until` stays, because it is how far this device has read.
  const isNewest = await connection.run(
    'UPDATE known_history SET since = min(since, ?) WHERE conversation_id = ? AND since <= ?',
    [joined.since, conversationId, joined.until],
  );
  if (isNewest) return readSpan(connection, conversationId);
  await connection.run(
    'INSERT INTO earlier_history (conversation_id, since, until) VALUES (?, ?, ?)',
    [conversationId, joined.since, joined.until],
  );
  return joined;
}

/** The span that contains this time. The newest span has no end, because it still grows. */
export async function readSpan(
  connection: Connection,
  conversationId: string,
  at = END,
): Promise<Span> {
  const newest = await readKnownHistory(connection, conversationId);
  // In the demo, everything is on the device.
  const since = newest?.since ?? '';
  if (at >= since) return { since, until: END };
  const earlier = await connection.first<Span>(
    'SELECT since, until FROM earlier_history WHERE conversation_id = ? AND since <= ? AND until >= ?',
    [conversationId, at, at],
  );
  return earlier ?? { since: at, until: at };
}
