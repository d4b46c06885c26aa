/*
 * Feeds small snapshots to `decodeSnapshot` as JSON bytes and checks what is rejected, dropped or
 * kept. The last test calls `parseInPieces` directly, because its piece size can be set there and
 * tiny inputs then have many cuts.
 */
import { expect, test } from 'vitest';
import { utf8 } from '@/core/crypto/bytes';
import { parseInPieces } from './parseInPieces';
import { decodeSnapshot } from './snapshotFormat';

const GOOD = { v: 1, kind: 'full', userId: 'asha', createdAt: 'then', tables: {} };
/**
 * `changes` replaces whole top-level fields, so each case departs from a valid snapshot in one
 * place.
 */
const decode = (changes: object) =>
  decodeSnapshot(utf8(JSON.stringify({ ...GOOD, ...changes })), 'asha');
const messages = (columns: unknown, rows: unknown) => ({ tables: { messages: { columns, rows } } });

// Column names become part of the SQL text in `buildImportStatement`, where they cannot be bound
// like values.
test.for<[object, string]>([
  [{ v: 2 }, 'Unsupported transfer format'],
  [{ userId: 'eve' }, 'Transfer belongs to a different account'],
  [{ tables: null }, 'Transfer data is not valid'],
  [messages(['id'], null), 'Bad table messages'],
  [messages(['id', 'x") VALUES (1); --'], []), 'Bad columns in messages'],
  [messages(['id', 'id'], []), 'Bad columns in messages'],
  [messages(['content'], []), 'Missing key column in messages'],
  [messages(['id'], [['a', 'b']]), 'Bad row in messages'],
  [messages(['id'], [[true]]), 'Bad value in messages'],
])('%j is rejected: %s', async ([changes, message]) => {
  await expect(decode(changes)).rejects.toThrow(message);
});

test('unknown tables and settings are dropped, and a snapshot has at most 500,000 rows', async () => {
  const table = { columns: ['id'], rows: [] };
  const settings = { readReceipts: false, nested: {}, 'no name': 1 };
  // Every plain object inherits `constructor`, so a lookup with `in` would take it for a known
  // table.
  const tables = { call_logs: table, safety_numbers: table, constructor: table };
  expect(await decode({ tables, settings })).toEqual({
    ...GOOD,
    tables: { call_logs: table },
    settings: { readReceipts: false },
  });
  // All rows share one id, so the limit counts rows, not distinct ids.
  const many = (count: number) => decode(messages(['id'], Array(count).fill(['a'])));
  expect((await many(500_000)).tables.messages?.rows).toHaveLength(500_000);
  await expect(many(500_001)).rejects.toThrow('Transfer is too large');
  await expect(decodeSnapshot(Uint8Array.of(0x22, 0xff, 0x22), 'asha')).rejects.toThrow(
    'not valid',
  );
});

test('a text that looks like a border between rows is kept, wherever the pieces are cut', async () => {
  // In JSON, the quote in `],["a` gets a backslash, so `ROW_BORDER` does not match there.
  const rows = ['],["a', '],[', '"],["b"],["c', 'नमस्ते\\', ']}', '{"run":0}'].flatMap((text, at) => [
    [`id${at}`, text, null],
    [`id${at}`, 1, text],
  ]);
  const bytes = utf8(JSON.stringify({ one: { rows }, two: { rows } }));
  // With 1, a run is a single row. The piece that spans both tables fails in `parseRun` and stays
  // in `rest`.
  for (let pieceBytes = 1; pieceBytes < 300; pieceBytes++) {
    const { value, unfold } = await parseInPieces(bytes, pieceBytes);
    expect(Object.values(Object(value)).map((table) => unfold(Object(table).rows))).toEqual([
      rows,
      rows,
    ]);
  }
});
