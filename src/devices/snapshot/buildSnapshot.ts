import type { SessionSnapshot } from '@/core/auth/session';
import { serverNow } from '@/core/serverClock';
import { useSettingsStore } from '@/core/settings/settingsStore';
import { slices } from '@/core/slices';
import { databaseOf } from '@/messages/stored/databaseOf';
import type { Connection, Value } from '@/platform/storage/database';
import { readGaps } from './gaps';
import { readProtectedChats } from './protectedChats';
import {
  isTableName,
  MAX_SNAPSHOT_ROWS,
  plainSettings,
  SnapshotError,
  type TableName,
  TRANSFER_TABLES,
  type TransferSnapshot,
} from './snapshotFormat';
import { type Choice, SnapshotWriter } from './snapshotWriter';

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

/**
 * The newest payloads that wait for an update, up to 10 million characters. Nobody sees them, so
 * strangers could otherwise make every backup too large.
 */
const CARRIED_PAYLOADS = `
  SELECT place FROM (
    SELECT rowid AS place, sum(length(payload)) OVER (ORDER BY created_at DESC, id) AS total
    FROM newer_payloads WHERE expires_at IS NULL OR expires_at > ?1
  ) WHERE total <= 10000000`;

const THESE = 'rowid IN (SELECT value FROM json_each(?))';
const OF_THESE = `target_id IN (SELECT id FROM messages WHERE deleted_at IS NULL AND ${THESE})`;
/** A snapshot contains the edits, reactions and votes of its messages. */
const MESSAGES = { messages: THESE, message_edits: OF_THESE, message_updates: OF_THESE };

export interface BuiltSnapshot {
  bytes: Uint8Array;
  createdAt: string;
  /** When the newest message was sent that didn't fit. Missing if all messages fit. */
  leftOut?: string;
}

/** The account's history as the bytes of a `TransferSnapshot`, with the newest messages that fit. */
export async function buildSnapshot(
  session: SessionSnapshot,
  kind: Kind,
  onProgress?: (fraction: number) => void,
): Promise<BuiltSnapshot> {
  const createdAt = new Date(serverNow()).toISOString();
  const settings = kind === 'full' ? plainSettings(useSettingsStore.getState()) : undefined;
  const database = await databaseOf(session);
  const protectedChats = await readProtectedChats(database);
  const { userId } = session;
  // Read before the rows are chosen, so that messages that arrive in between don't hide a gap.
  const gaps = await readGaps(database);
  const head = { v: 1, kind, userId, createdAt, settings, protectedChats, gaps };
  const writer = new SnapshotWriter(database, head);

  // Runs in no transaction, because no chat could be opened while years of messages are read.
  const { messages, others } = await chooseRows(database, kind, createdAt);
  const total = others.reduce((sum, { places }) => sum + places.length, messages.length);
  let done = 0;
  const add = async (choice: Choice, places: number[]) => {
    const hasRoom = await writer.add(choice, places);
    done += places.length;
    onProgress?.(done / total);
    return hasRoom;
  };
  for (const { name, places } of others)
    for (const slice of slices(places, ROWS_AT_ONCE))
      if (!(await add({ [name]: THESE }, slice))) throw new SnapshotError('Transfer is too large');
  let leftOut: string | undefined;
  for (const slice of slices(messages, ROWS_AT_ONCE)) {
    if (await add(MESSAGES, slice)) continue;
    leftOut = await readNewestTime(database, slice);
    break;
  }
  return { bytes: await writer.finish(), createdAt, leftOut };
}

/**
 * The rowids of the rows to include. Messages are sorted with the newest first, and limited to what
 * could fit.
 */
async function chooseRows(connection: Connection, kind: Kind, now: string) {
  const messages = await readPlaces(
    connection,
    // Messages that were deleted here are included without content. Otherwise the other device
    // would show placeholders for them.
    `messages WHERE deleted_at IS NOT NULL OR rowid IN (SELECT place FROM (${CARRIED[kind]}))
    ORDER BY created_at DESC LIMIT ${MAX_SNAPSHOT_ROWS + 1}`,
    [now],
  );
  const filters: Partial<Record<TableName, string>> = {
    newer_payloads: `WHERE rowid IN (${CARRIED_PAYLOADS})`,
    known_history: 'WHERE cleared_at IS NOT NULL',
  };
  const others: { name: TableName; places: number[] }[] = [];
  for (const name of Object.keys(TRANSFER_TABLES).filter(isTableName)) {
    if (name in MESSAGES || (name === 'call_logs' && kind === 'history')) continue;
    const filter = filters[name] ?? '';
    const values = filter.includes('?1') ? [now] : [];
    others.push({ name, places: await readPlaces(connection, `${name} ${filter}`, values) });
  }
  return { messages, others };
}

async function readPlaces(connection: Connection, rows: string, values: Value[]) {
  const found = await connection.first<{ text: string }>(
    `SELECT json_group_array(place) AS text FROM (SELECT rowid AS place FROM ${rows})`,
    values,
  );
  return JSON.parse(found?.text ?? '[]') as number[];
}

async function readNewestTime(connection: Connection, places: number[]) {
  const newest = await connection.first<{ at: string | null }>(
    `SELECT max(created_at) AS at FROM messages WHERE ${THESE}`,
    [JSON.stringify(places)],
  );
  return newest?.at ?? undefined;
}
