import { pacer } from '@/core/pacer';
import { slices } from '@/core/slices';
import type { Gaps } from './gaps';
import { parseInPieces } from './parseInPieces';

export const MAX_SNAPSHOT_ROWS = 500_000;

/**
 * The tables in a snapshot, with the column that identifies a row. Keys and sessions never leave
 * their device.
 */
export const TRANSFER_TABLES = {
  messages: 'id',
  conversations_cache: 'id',
  conversation_settings: 'conversation_id',
  call_logs: 'id',
  device_keys: 'device_id',
  message_stars: 'message_id',
  message_edits: 'id',
  message_updates: 'id',
  newer_payloads: 'id',
  known_history: 'conversation_id',
} as const;

export type TableName = keyof typeof TRANSFER_TABLES;
export type Cell = string | number | null;

/**
 * Contains the column names, so that different versions of the app can exchange the columns that
 * both have.
 */
export interface SnapshotTable {
  columns: string[];
  rows: Cell[][];
}

/** The history of an account for another device or a backup, as one JSON text. */
export interface TransferSnapshot {
  v: 1;
  /** The newest messages for a link, or everything for a transfer or a backup. */
  kind: 'history' | 'full';
  userId: string;
  createdAt: string;
  tables: Partial<Record<TableName, SnapshotTable>>;
  /** Ids of the chats that are protected against screenshots. */
  protectedChats?: string[];
  /** If missing, each chat counts as complete from its first message to its last. */
  gaps?: Gaps;
  /** Only in snapshots of the kind "full". */
  settings?: Record<string, Cell | boolean>;
}

export class SnapshotError extends Error {
  override name = 'SnapshotError';
}

/** Allowed names of columns and settings. Column names become part of SQL statements. */
const NAME = /^[a-z_][a-z0-9_]{0,39}$/;
const ROWS_AT_ONCE = 2000;

export async function decodeSnapshot(
  bytes: Uint8Array,
  expectedUserId: string,
): Promise<TransferSnapshot> {
  const { value, unfold } = await parseInPieces(bytes).catch((cause) => {
    throw new SnapshotError('Transfer data is not valid', { cause });
  });
  const { v, kind, userId, createdAt, tables, settings, protectedChats, gaps } = Object(value);
  if (v !== 1 || (kind !== 'history' && kind !== 'full'))
    throw new SnapshotError('Unsupported transfer format');
  if (userId !== expectedUserId) throw new SnapshotError('Transfer belongs to a different account');
  if (typeof createdAt !== 'string' || !isObject(tables))
    throw new SnapshotError('Transfer data is not valid');

  const snapshot: TransferSnapshot = { v, kind, userId, createdAt, tables: {} };
  let rowCount = 0;
  for (const name of Object.keys(tables).filter(isTableName)) {
    const { columns, rows } = Object(tables[name]);
    if (!Array.isArray(columns) || !Array.isArray(rows))
      throw new SnapshotError(`Bad table ${name}`);
    const table = await checkTable(name, columns, unfold(rows));
    snapshot.tables[name] = table;
    rowCount += table.rows.length;
    if (rowCount > MAX_SNAPSHOT_ROWS) throw new SnapshotError('Transfer is too large');
  }
  if (kind === 'full' && isObject(settings)) snapshot.settings = plainSettings(settings);
  if (Array.isArray(protectedChats)) snapshot.protectedChats = protectedChats.filter(isText);
  if (isObject(gaps))
    snapshot.gaps = Object.fromEntries(
      Object.entries(gaps).map(([id, times]) => [
        id,
        Array.isArray(times) ? times.filter(isText) : [],
      ]),
    );
  return snapshot;
}

export const plainSettings = (settings: object): Record<string, Cell | boolean> =>
  Object.fromEntries(
    Object.entries(settings).filter(
      ([name, value]) =>
        NAME.test(name.toLowerCase()) && (typeof value === 'boolean' || isCell(value)),
    ),
  );

export const isTableName = (name: string): name is TableName =>
  Object.hasOwn(TRANSFER_TABLES, name);

async function checkTable(
  name: TableName,
  columns: unknown[],
  rows: unknown[],
): Promise<SnapshotTable> {
  if (!columns.every(isName) || new Set(columns).size < columns.length)
    throw new SnapshotError(`Bad columns in ${name}`);
  if (!columns.includes(TRANSFER_TABLES[name]))
    throw new SnapshotError(`Missing key column in ${name}`);
  const pace = pacer();
  for (const slice of slices(rows, ROWS_AT_ONCE)) {
    for (const row of slice) {
      if (!Array.isArray(row) || row.length !== columns.length)
        throw new SnapshotError(`Bad row in ${name}`);
      if (!row.every(isCell)) throw new SnapshotError(`Bad value in ${name}`);
    }
    await pace();
  }
  return { columns, rows: rows as Cell[][] };
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

const isText = (value: unknown): value is string => typeof value === 'string';

const isName = (name: unknown): name is string => typeof name === 'string' && NAME.test(name);

const isCell = (value: unknown): value is Cell =>
  value === null || typeof value === 'string' || Number.isFinite(value);
