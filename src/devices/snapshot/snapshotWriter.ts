import { utf8, wipe } from '@/core/crypto/bytes';
import { joinPaced } from '@/core/pacer';
import type { Connection } from '@/platform/storage/database';
import { MAX_TRANSFER_BYTES } from '../transport/transferCrypto';
import { MAX_SNAPSHOT_ROWS, type TableName } from './snapshotFormat';

/** Tables, each with the SQL condition that selects its rows for a list of rowids. */
export type Choice = Partial<Record<TableName, string>>;

interface Table {
  columns: string[];
  /** Rows as JSON. Each piece starts with a comma, except the first. */
  pieces: Uint8Array[];
}

/** SQL for the columns that have another value on another device. */
const ELSEWHERE: Record<string, string> = {
  // The empty string keeps it a text. Otherwise `json_array` would insert it as an object.
  media_json: `iif(json_valid(media_json), json_remove(media_json, '$.localUri') || '', NULL)`,
  // Only this device can send the message.
  status: `iif(status = 'sending', 'failed', status)`,
};
/** Space for the names of tables and columns. */
const FRAME_BYTES = 10_000;

/**
 * Builds a snapshot, up to the size that can be sent and read. The database writes many rows at a
 * time as JSON, so that they never become objects here.
 */
export class SnapshotWriter {
  readonly #connection: Connection;
  readonly #head: Uint8Array;
  readonly #tables = new Map<string, Table>();
  #room: { rows: number; bytes: number };

  /** @param head all fields but the tables */
  constructor(connection: Connection, head: object) {
    this.#connection = connection;
    this.#head = utf8(`${JSON.stringify(head).slice(0, -1)},"tables":{`);
    const bytes = MAX_TRANSFER_BYTES - this.#head.length - FRAME_BYTES;
    this.#room = { rows: MAX_SNAPSHOT_ROWS, bytes };
  }

  /** Adds these rows. Returns false, and adds none, if there is no room for all of them. */
  async add(choice: Choice, places: number[]): Promise<boolean> {
    const added: [Table, Uint8Array][] = [];
    let { rows, bytes } = this.#room;
    for (const [name, condition] of Object.entries(choice)) {
      const table = await this.#open(name as TableName);
      const cells = table.columns.map((column) => ELSEWHERE[column] ?? `"${column}"`);
      const read = await this.#connection.first<{ count: number; text: string | null }>(
        `SELECT count(*) AS count, group_concat(json_array(${cells.join()})) AS text
        FROM ${name} WHERE ${condition}`,
        [JSON.stringify(places)],
      );
      // All of these rows may have been deleted since they were chosen.
      if (!read?.text) continue;
      const piece = utf8(table.pieces.length > 0 ? `,${read.text}` : read.text);
      added.push([table, piece]);
      rows -= read.count;
      bytes -= piece.length;
    }
    if (rows < 0 || bytes < 0) return false;
    this.#room = { rows, bytes };
    for (const [{ pieces }, piece] of added) pieces.push(piece);
    return true;
  }

  async finish(): Promise<Uint8Array> {
    const pieces = [this.#head];
    for (const [name, { columns, pieces: rows }] of this.#tables) {
      const comma = pieces.length > 1 ? ',' : '';
      pieces.push(
        utf8(`${comma}"${name}":{"columns":${JSON.stringify(columns)},"rows":[`),
        ...rows,
        utf8(']}'),
      );
    }
    pieces.push(utf8('}}'));
    const bytes = await joinPaced(pieces);
    wipe(...pieces);
    return bytes;
  }

  async #open(name: TableName): Promise<Table> {
    const known = this.#tables.get(name);
    if (known) return known;
    const table = { columns: await localColumns(this.#connection, name), pieces: [] };
    this.#tables.set(name, table);
    return table;
  }
}

export async function localColumns(connection: Connection, table: TableName): Promise<string[]> {
  const sql = 'SELECT name FROM pragma_table_info(?)';
  return (await connection.all<{ name: string }>(sql, [table])).map(({ name }) => name);
}
