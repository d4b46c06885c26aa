import { serverNow } from '@/core/serverClock';
import { slices } from '@/core/slices';
import { addSpan, adoptClearing, type Span } from '@/core/storage/knownHistory';
import { readMessage } from '@/core/storage/messageRows';
import { GROUP_EVENT } from '@/messages/format/messageFlags';
import { quoteOf } from '@/messages/format/messagePreview';
import type { ChatChange } from '@/messages/receiving/messageReceiver';
import { applyPendingEdits } from '@/messages/stored/applyEdits';
import { withEarlierUpdates } from '@/messages/stored/applyUpdates';
import { markRead, saveMessage, updateQuotes } from '@/messages/stored/messageTable';
import type { Connection } from '@/platform/storage/database';
import { countGapsBefore, type Gaps } from './gaps';
import {
  type Cell,
  isTableName,
  type SnapshotTable,
  type TableName,
  TRANSFER_TABLES,
  type TransferSnapshot,
} from './snapshotFormat';
import { localColumns } from './snapshotWriter';

type Tables = TransferSnapshot['tables'];

const ROWS_AT_ONCE = 2000;
const NO_ROWS: SnapshotTable = { columns: [], rows: [] };

/** When a row of the snapshot replaces a stored one. In other tables, it never does. */
const WINS: Partial<Record<TableName, string>> = {
  // A text replaces a placeholder, and a deletion removes a text. Nothing undoes a deletion.
  messages: `conversation_id = excluded.conversation_id
    AND sender_user_id = excluded.sender_user_id AND deleted_at IS NULL
    AND (excluded.deleted_at IS NOT NULL OR revoked_at IS NULL
      AND (message_type = 'unavailable' OR excluded.revoked_at IS NOT NULL))`,
  message_stars: 'excluded.updated_at > updated_at',
  // The stored edit has been waiting for its message.
  message_edits: 'previous_text IS NULL',
  device_keys:
    'revoked_at IS NULL AND public_key = excluded.public_key AND user_id = excluded.user_id',
};

/**
 * Removes copies of texts whose message is deleted, and quotes of messages that are not stored
 * here.
 */
const FORGET_THE_GONE = `
  ${Object.entries({
    message_edits: 'target_id',
    message_updates: 'target_id',
    newer_payloads: 'target_id',
    message_stars: 'message_id',
  })
    .map(
      ([table, target]) => `DELETE FROM ${table} WHERE EXISTS (
        SELECT 1 FROM messages
        WHERE messages.id = ${target} AND coalesce(deleted_at, revoked_at) IS NOT NULL
      );`,
    )
    .join('')}
  UPDATE messages AS reply SET reply_preview = NULL
  WHERE reply_to_id IS NOT NULL AND reply_preview IS NOT NULL AND NOT EXISTS (
    SELECT 1 FROM messages
    WHERE id = reply.reply_to_id AND coalesce(deleted_at, revoked_at) IS NULL
  );
`;

export const chatsOf = ({ messages = NO_ROWS, known_history = NO_ROWS }: Tables): string[] => [
  ...new Set([messages, known_history].flatMap((table) => textsOf(table, 'conversation_id'))),
];

/**
 * Runs inside a transaction. Returns the number of rows, and the changes of messages that were
 * stored here before.
 */
export async function mergeTables(
  connection: Connection,
  snapshot: Tables,
  gaps: Gaps,
  onProgress?: (fraction: number) => void,
): Promise<{ rows: number; changes: ChatChange[] }> {
  const { known_history: clearings = NO_ROWS, ...tables } = await stillWanted(connection, snapshot);
  const changes = await takeClearings(connection, clearings);
  const { unsettled, answered } = await findUnsettled(connection, tables);

  const total = Object.values(tables).reduce((sum, { rows }) => sum + rows.length, 0);
  let done = 0;
  for (const [name, table] of Object.entries(tables)) {
    if (!isTableName(name)) continue;
    const sql = buildImportStatement(name, table, await localColumns(connection, name));
    for (const rows of slices(table.rows, ROWS_AT_ONCE)) {
      await connection.run(sql, [JSON.stringify(rows)]);
      done += rows.length;
      onProgress?.(done / total);
    }
  }

  await connection.execute(FORGET_THE_GONE);
  for (const id of unsettled) changes.push(...(await settle(connection, id, answered.has(id))));
  const { messages = NO_ROWS } = tables;
  for (const { chat, ...span } of spansOf(messages, gaps)) await addSpan(connection, chat, span);
  await markRead(connection, [...new Set(textsOf(messages, 'conversation_id'))]);
  return { rows: total, changes };
}

/** Leaves out messages that have expired since the snapshot, or were cleared on this device. */
async function stillWanted(connection: Connection, tables: Tables): Promise<Tables> {
  const cleared = await connection.all<{ chat: string; at: string }>(
    'SELECT conversation_id AS chat, cleared_at AS at FROM known_history WHERE cleared_at IS NOT NULL',
  );
  const clearedAt = new Map(cleared.map(({ chat, at }) => [chat, at]));
  const now = new Date(serverNow()).toISOString();
  const {
    messages: all = NO_ROWS,
    message_edits = NO_ROWS,
    message_updates = NO_ROWS,
    newer_payloads = NO_ROWS,
  } = tables;
  const stillThere = (table: SnapshotTable) => {
    const [chat, createdAt, expiresAt] = [
      reader(table, 'conversation_id'),
      reader(table, 'created_at'),
      reader(table, 'expires_at'),
    ];
    return where(
      table,
      (row) =>
        createdAt(row) > (clearedAt.get(chat(row)) ?? '') &&
        !(expiresAt(row) && expiresAt(row) <= now),
    );
  };
  const messages = stillThere(all);
  const ids = new Set(textsOf(messages, 'id'));
  const ofThese = (table: SnapshotTable) => {
    const target = reader(table, 'target_id');
    return where(table, (row) => ids.has(target(row)));
  };
  return {
    ...tables,
    messages,
    message_edits: ofThese(message_edits),
    message_updates: ofThese(message_updates),
    newer_payloads: stillThere(newer_payloads),
  };
}

/**
 * Messages that were cleared on the other device don't appear here as placeholders. Messages that
 * this device can read stay.
 */
async function takeClearings(connection: Connection, table: SnapshotTable): Promise<ChatChange[]> {
  const [chatOf, timeOf] = [reader(table, 'conversation_id'), reader(table, 'cleared_at')];
  const changes: ChatChange[] = [];
  for (const row of table.rows) {
    const [chat, at] = [chatOf(row), timeOf(row)];
    await adoptClearing(connection, chat, at);
    const removed = await connection.all<{ id: string }>(
      `DELETE FROM messages WHERE conversation_id = ? AND created_at <= ?
        AND (message_type = 'unavailable' OR revoked_at IS NOT NULL OR sender_device_id = ?)
      RETURNING id`,
      [chat, at, GROUP_EVENT],
    );
    for (const { id } of removed) changes.push([chat, { kind: 'deleted', id }]);
  }
  return changes;
}

/**
 * Finds the few messages of the snapshot that need more than an insert. They have a placeholder
 * here, or only one side knows an edit, a reaction or a reply.
 */
async function findUnsettled(connection: Connection, tables: Tables) {
  const { messages = NO_ROWS, message_edits = NO_ROWS, message_updates = NO_ROWS } = tables;
  const pairs = async (sql: string) =>
    new Map((await connection.all<{ id: string; of: string }>(sql)).map(({ id, of }) => [id, of]));
  const changesHere = await pairs(
    `SELECT id, target_id AS "of" FROM message_edits
    UNION ALL SELECT id, target_id FROM message_updates`,
  );
  const repliesHere = await pairs(
    'SELECT id, reply_to_id AS "of" FROM messages WHERE reply_to_id IS NOT NULL',
  );
  const placeholders = await pairs(
    `SELECT id, id AS "of" FROM messages WHERE message_type = 'unavailable'`,
  );
  const changesThere = new Map(
    [message_edits, message_updates].flatMap((table) => {
      const [id, target] = [reader(table, 'id'), reader(table, 'target_id')];
      return table.rows.map((row) => [id(row), target(row)] as const);
    }),
  );
  const newToHere = await connection.all<{ id: string }>(
    'SELECT id FROM messages WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(targetsBeside(changesThere, changesHere))],
  );

  const coming = new Set(textsOf(messages, 'id'));
  const answered = new Set(targetsBeside(repliesHere, coming));
  const unsettled = new Set([
    ...placeholders.keys(),
    ...answered,
    ...targetsBeside(changesHere, changesThere),
    ...newToHere.map(({ id }) => id),
  ]);
  return { unsettled: [...unsettled].filter((id) => coming.has(id)), answered };
}

const targetsBeside = (targetsById: Map<string, string>, known: { has(id: string): boolean }) =>
  [...targetsById].flatMap(([id, target]) => (known.has(id) ? [] : target));

/**
 * Imports the columns that both sides have. One statement inserts many rows from JSON, because the
 * search index is written after every statement.
 */
function buildImportStatement(table: TableName, { columns }: SnapshotTable, local: string[]) {
  const shared = columns.filter((column) => local.includes(column));
  const cells = shared.map((column) => `value ->> ${columns.indexOf(column)}`);
  const names = shared.map((column) => `"${column}"`);
  const replacing = names.map((name) => `${name} = excluded.${name}`);
  return `INSERT INTO ${table} (${names.join()}) SELECT ${cells.join()} FROM json_each(?) WHERE true
    ON CONFLICT (${TRANSFER_TABLES[table]})
    DO ${WINS[table] ? `UPDATE SET ${replacing.join()} WHERE ${WINS[table]}` : 'NOTHING'}`;
}

/** Updates a message as if it had been stored before its edits, reactions and replies. */
async function settle(
  connection: Connection,
  id: string,
  isAnswered: boolean,
): Promise<ChatChange[]> {
  const stored = await readMessage(connection, id);
  if (!stored) return [];
  const { conversationId: chat, deletedAt, revokedAt } = stored;
  if (deletedAt) return [[chat, { kind: 'deleted', id }]];
  if (revokedAt) return [[chat, { kind: 'deleted', id, tombstone: stored }]];
  const updated = await withEarlierUpdates(connection, stored);
  if (updated !== stored) await saveMessage(connection, updated);
  const target = await applyPendingEdits(connection, updated);
  if (isAnswered) await updateQuotes(connection, target, quoteOf(target));
  return [[chat, { kind: 'edited', target }]];
}

/** The parts of each chat that the snapshot contains without a gap. */
function spansOf(messages: SnapshotTable, gaps: Gaps) {
  const [chatOf, createdAt, deletedAt, status] = [
    reader(messages, 'conversation_id'),
    reader(messages, 'created_at'),
    reader(messages, 'deleted_at'),
    reader(messages, 'status'),
  ];
  const spans = new Map<string, Span & { chat: string }>();
  for (const row of messages.rows) {
    if (deletedAt(row) || status(row) === 'failed') continue;
    const [chat, at] = [chatOf(row), createdAt(row)];
    const gapsBefore = countGapsBefore(at, gaps[chat]);
    // The other device sent this message before it had received all earlier ones.
    if (gapsBefore > 0 && gapsBefore === gaps[chat]?.length) continue;
    const key = `${chat} ${gapsBefore}`;
    const span = spans.get(key);
    if (!span) spans.set(key, { chat, since: at, until: at });
    else if (at < span.since) span.since = at;
    else if (at > span.until) span.until = at;
  }
  return [...spans.values()];
}

/** Returns a function that reads a column of a row as text. Missing values are empty. */
function reader({ columns }: SnapshotTable, column: string): (row: Cell[]) => string {
  const at = columns.indexOf(column);
  return (row) => String(row[at] ?? '');
}

const textsOf = (table: SnapshotTable, column: string) => table.rows.map(reader(table, column));

const where = (table: SnapshotTable, isKept: (row: Cell[]) => boolean): SnapshotTable => ({
  columns: table.columns,
  rows: table.rows.filter(isKept),
});
