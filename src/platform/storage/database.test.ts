/*
 * Checks what callers may expect of a database: values keep their type, transactions are all or
 * nothing, and a closed name can be opened again. Each test gets its own database from
 * `newDatabase`, so none sees another's rows.
 */
import { expect, test } from 'vitest';
import { type Connection, openDatabase } from './database';

/**
 * Makes names unique, such as "test1.db" and "test2.db". The tests leave databases open, and
 * opening the same name twice is refused.
 */
let databases = 0;

async function newDatabase() {
  const name = `test${++databases}.db`;
  const database = await openDatabase(name);
  await database.execute('CREATE TABLE notes (id TEXT PRIMARY KEY, value)');
  const ids = async () =>
    (await database.all<{ id: string }>('SELECT id FROM notes ORDER BY id')).map(({ id }) => id);
  return { name, database, ids };
}

const add = (connection: Connection, id: string) =>
  connection.run('INSERT INTO notes (id) VALUES (?)', [id]);

// The text column exposes how a number was stored: 5 as a real would give "5.0". 2 ** 40 doesn't
// fit in 32 bits. The blob is a view that starts at the second byte of its buffer, so just 255 may
// be stored.
test.each([
  [5, 'integer', '5'],
  [2 ** 40, 'integer', '1099511627776'],
  [1.5, 'real', '1.5'],
  ['grüße 👋', 'text', 'grüße 👋'],
  [new Uint8Array([0, 255]).subarray(1), 'blob', null],
  [null, 'null', null],
])('%s is read as it was stored', async (value, type, text) => {
  const { database } = await newDatabase();
  await database.run('INSERT INTO notes VALUES (?, ?)', ['a', value]);
  const row = await database.first(
    "SELECT value, typeof(value) AS type, iif(typeof(value) = 'blob', NULL, value || '') AS text FROM notes",
  );
  expect(row).toStrictEqual({ value, type, text });
});

test('full-text search is available', async () => {
  const { database } = await newDatabase();
  await database.execute(
    "CREATE VIRTUAL TABLE words USING fts5(text); INSERT INTO words VALUES ('good morning')",
  );
  expect(await database.first("SELECT text FROM words WHERE words MATCH 'morn*'")).toEqual({
    text: 'good morning',
  });
});

test('a failing transaction rolls back its own writes, but not those from outside', async () => {
  const { database, ids } = await newDatabase();
  const failing = database.transaction(async (connection) => {
    await add(connection, 'inside');
    // Requested while the transaction is open, so this write has to wait.
    void add(database, 'outside');
    // "more" is stored before the second "inside" breaks the primary key, so the rollback has to
    // undo a batch that was half done.
    await connection.runMany('INSERT INTO notes (id) VALUES (?)', [['more'], ['inside']]);
  });
  await expect(failing).rejects.toThrow('UNIQUE constraint failed: notes.id');
  // "outside" waited in the database's own queue and ran after the rollback, so it is the one row
  // left.
  expect(await ids()).toEqual(['outside']);
});

test('a transaction finishes statements that were not awaited, and refuses later ones', async () => {
  const { database, ids } = await newDatabase();
  // Hands the connection out of its transaction, to try it after the commit.
  const connection = await database.transaction(async (connection) => {
    void add(connection, 'not awaited');
    return connection;
  });
  await expect(add(connection, 'late')).rejects.toThrow('The transaction is over');
  expect(await ids()).toEqual(['not awaited']);
});

test('run returns the number of changed rows', async () => {
  const { database } = await newDatabase();
  await database.runMany('INSERT INTO notes VALUES (?, ?)', [
    ['a', 1],
    ['b', 1],
    ['c', 2],
  ]);
  // Counts the rows that matched, here "a" and "b".
  expect(await database.run('UPDATE notes SET value = 3 WHERE value = ?', [1])).toBe(2);
  expect(await database.first('SELECT id FROM notes WHERE value = ?', [9])).toBeNull();
});

test('reopening a database waits until the old connection has finished', async () => {
  const { name, database } = await newDatabase();
  await expect(openDatabase(name)).rejects.toThrow('already open');
  void database.transaction(async (connection) => {
    await add(connection, 'a');
    await add(connection, 'b');
  });
  // Not awaited on purpose: `close` marks the name as closing at once, so the next open waits for
  // the transaction and the closing instead of failing.
  void database.close();
  const again = await openDatabase(name);
  expect(await again.first('SELECT count(*) AS count FROM notes')).toEqual({ count: 2 });
  await expect(add(database, 'c')).rejects.toThrow('The database is closed');
  // A second `close` returns the first one's promise and leaves the name alone, which by now
  // belongs to `again`.
  await database.close();
  await expect(openDatabase(name)).rejects.toThrow('already open');
});
