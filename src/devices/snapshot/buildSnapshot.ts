import type { SessionSnapshot } from '@/core/auth/session';
import { utf8, wipe } from '@/core/crypto/bytes';
import { joinPaced } from '@/core/pacer';
import { serverNow } from '@/core/serverClock';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { slices } from '@/core/slices';
import { databaseOf } from '@/messages/stored/databaseOf';
import type { Connection, Value } from '@/platform/storage/database';
import { readGaps } from './gaps';
import { readProtectedChats } from './protectedChats';
import {
  checkRowCount,
  isTableName,
  plainSettings,
  type TableName,
  TRANSFER_TABLES,
  type TransferSnapshot,
} from './snapshotFormat';

export const LINK_HISTORY_PER_CHAT = 200;
const ROWS_AT_ONCE = 2000;

type Kind = TransferSnapshot['kind'];

const LIVE = `
  FROM messages WHERE deleted_at IS NULL AND message_type <> 'unavailable'
    AND (expires_at IS NULL OR expires_at > ?1)
`;
const CARRIED: Record<Kind, string> = {
  full: `SELECT rowid AS place, id ${LIVE}`,
  history: `SELECT place, id FROM (
    SELECT rowid AS place, id,
      row_number() OVER (PARTITION BY conversation_id ORDER BY created_at DESC) AS age
    ${LIVE}
  ) WHERE age <= ${LINK_HISTORY_PER_CHAT}`,
};

/** What a column holds on another device, where that is not what it holds here. */
const ELSEWHERE: Record<string, string> = {
  // Joined with nothing, it stays a text.
  media_json: `iif(json_valid(media_json), json_remove(media_json, '$.localUri') || '', NULL)`,
  // Only this device is sending it.
  status: `iif(status = 'sending', 'failed', status)`,
};

/**
 * The account's history as the bytes of a `TransferSnapshot`. The database writes the rows as JSON,
 * many at a time, so they never become objects here.
 */
export async function buildSnapshot(
  session: SessionSnapshot,
  kind: Kind,
  onProgress?: (fraction: number) => void,
): Promise<{ bytes: Uint8Array; createdAt: string }> {
  const createdAt = new Date(serverNow()).toISOString();
  const settings = kind === 'full' ? plainSettings(useSettingsStore.getState()) : undefined;
  const database = await databaseOf(session);
  const protectedChats = await readProtectedChats(database);
  const { userId } = session;
  // Before the rows are chosen, so that messages that arrive meanwhile don't hide a gap.
  const gaps = await readGaps(database);
  const head = JSON.stringify({ v: 1, kind, userId, createdAt, settings, protectedChats, gaps });
  const pieces = [utf8(`${head.slice(0, -1)},"tables":{`)];
  const write = (text: string) => pieces.push(utf8(text));

  // In no transaction: with years of messages, no chat could be opened meanwhile.
  const tables = await chooseRows(database, kind, createdAt);
  const total = tables.reduce((sum, { places }) => sum + places.length, 0);
  // No device would read it.
  checkRowCount(total);
  let done = 0;
  for (const [index, { name, places }] of tables.entries()) {
    const columns = await localColumns(database, name);
    write(`${index ? ',' : ''}"${name}":{"columns":${JSON.stringify(columns)},"rows":[`);
    let separator = '';
    for (const slice of slices(places, ROWS_AT_ONCE)) {
      const rows = await readRows(database, name, columns, slice);
      // All of them may have gone since they were chosen.
      if (rows) {
        write(separator + rows);
        separator = ',';
      }
      done += slice.length;
      onProgress?.(done / total);
    }
    write(']}');
  }
  write('}}');
  const bytes = await joinPaced(pieces);
  wipe(...pieces);
  return { bytes, createdAt };
}

export async function localColumns(connection: Connection, table: TableName): Promise<string[]> {
  const sql = 'SELECT name FROM pragma_table_info(?)';
  return (await connection.all<{ name: string }>(sql, [table])).map(({ name }) => name);
}

/** The rowids of what travels. */
async function chooseRows(connection: Connection, kind: Kind, now: string) {
  const ofCarried = `WHERE target_id IN (SELECT id FROM (${CARRIED[kind]}))`;
  const filters: Partial<Record<TableName, string>> = {
    // What was deleted here has no content, and keeps its placeholder from coming.
    messages: `WHERE deleted_at IS NOT NULL OR rowid IN (SELECT place FROM (${CARRIED[kind]}))`,
    message_edits: ofCarried,
    message_updates: ofCarried,
    newer_payloads: 'WHERE expires_at IS NULL OR expires_at > ?1',
    known_history: 'WHERE cleared_at IS NOT NULL',
  };
  const tables: { name: TableName; places: number[] }[] = [];
  for (const name of Object.keys(TRANSFER_TABLES).filter(isTableName)) {
    if (name === 'call_logs' && kind === 'history') continue;
    const sql = `SELECT json_group_array(rowid) AS text FROM ${name} ${filters[name] ?? ''}`;
    const places = await readText(connection, sql, sql.includes('?1') ? [now] : []);
    tables.push({ name, places: JSON.parse(places) });
  }
  return tables;
}

function readRows(connection: Connection, table: TableName, columns: string[], places: number[]) {
  const cells = columns.map((column) => ELSEWHERE[column] ?? `"${column}"`);
  return readText(
    connection,
    `SELECT group_concat(json_array(${cells.join()})) AS text FROM ${table}
    WHERE rowid IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(places)],
  );
}

const readText = async (connection: Connection, sql: string, values: Value[]) =>
  (await connection.first<{ text: string }>(sql, values))?.text ?? '';
