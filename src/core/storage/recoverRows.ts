import type { Connection, Value } from '@/platform/storage/database';
import { isDamage } from '@/platform/storage/databaseQueue';
import { readKnownTimes, restartKnownHistory } from './knownHistory';
import { RATCHET_TABLE } from './sealedSessionStore';

type Row = Record<string, Value> & { recovered_id: number };

const ROWS_AT_ONCE = 500;
const MAX_ROW_ID = 2 ** 40;

/**
 * Copies all rows that can still be read to a new database, except the sessions with other devices,
 * because an old session would use a key twice. Returns false if rows are missing.
 */
export async function recoverRows(damaged: Connection, target: Connection): Promise<boolean> {
  const existing = await orNull(readTableNames(damaged));
  if (!existing?.includes('messages')) return false;
  const incomplete: string[] = [];
  for (const table of await readTableNames(target))
    if (table !== RATCHET_TABLE && existing.includes(table))
      if (!(await copyTable(damaged, target, table))) incomplete.push(table);
  if (incomplete.includes('messages'))
    await restartKnownHistory(target, await findIncompleteChats(damaged, target));
  if (incomplete.length === 0) return true;
  // Makes the app ask before it replaces a backup, because the backup may have the missing rows.
  await target.run('DELETE FROM own_backups');
  return false;
}

async function readTableNames(connection: Connection): Promise<string[]> {
  const sql = "SELECT name FROM sqlite_master WHERE type = 'table'";
  return (await connection.all<{ name: string }>(sql)).map(({ name }) => name);
}

async function copyTable(damaged: Connection, target: Connection, table: string) {
  const columns = await target.all<{ name: string }>(`PRAGMA table_info(${table})`);
  // Read by rowid, because an index can be damaged, too.
  const readFrom = (id: number, limit: number) =>
    orNull(
      damaged.all<Row>(
        `SELECT rowid AS recovered_id, * FROM ${table} NOT INDEXED
        WHERE rowid >= ? ORDER BY rowid LIMIT ?`,
        [id, limit],
      ),
    );
  let isComplete = true;
  let [id, limit] = [1, ROWS_AT_ONCE];
  while (id < MAX_ROW_ID) {
    const rows = await readFrom(id, limit);
    if (rows) {
      const [first, last] = [rows[0], rows.at(-1)];
      if (!first || !last) return isComplete;
      const shared = columns.map(({ name }) => name).filter((name) => name in first);
      await target.runMany(
        `INSERT OR IGNORE INTO ${table} (${shared.join()}) VALUES (${shared.map(() => '?').join()})`,
        rows.map((row) => shared.map((name) => row[name] ?? null)),
      );
      id = Math.max(id, last.recovered_id) + 1;
      limit = Math.min(limit * 2, ROWS_AT_ONCE);
    } else if (limit > 1) limit = Math.floor(limit / 2);
    else {
      isComplete = false;
      id = await findReadable(id, async (next) => (await readFrom(next, 1)) !== null);
    }
  }
  return false;
}

/** The first id after this unreadable one from which rows can be read again. */
async function findReadable(unreadable: number, canRead: (id: number) => Promise<boolean>) {
  let [low, high] = [unreadable, unreadable + 1];
  while (high < MAX_ROW_ID && !(await canRead(high)))
    [low, high] = [high, high + 2 * (high - unreadable)];
  while (high < MAX_ROW_ID && high - low > 1) {
    const middle = Math.floor((low + high) / 2);
    if (await canRead(middle)) high = middle;
    else low = middle;
  }
  return high;
}

/**
 * Compares the number of messages with an index, which still counts the lost ones. If the index
 * can't be read either, returns all chats.
 */
async function findIncompleteChats(damaged: Connection, target: Connection): Promise<string[]> {
  const indexed = await orNull(countByChat(damaged));
  if (!indexed) return [...(await readKnownTimes(target)).keys()];
  const recovered = await countByChat(target);
  return [...indexed.keys()].filter((id) => indexed.get(id) !== recovered.get(id));
}

async function countByChat(connection: Connection): Promise<Map<string, number>> {
  const rows = await connection.all<{ id: string; count: number }>(
    `SELECT conversation_id AS id, count(*) AS count
    FROM messages INDEXED BY idx_messages_conv_created GROUP BY conversation_id`,
  );
  return new Map(rows.map(({ id, count }) => [id, count]));
}

/** Returns null if SQLite reports that the file is damaged. */
const orNull = <Result>(reading: Promise<Result>): Promise<Result | null> =>
  reading.catch((error) => {
    if (isDamage(error)) return null;
    throw error;
  });
