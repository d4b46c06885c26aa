/*
 * Checks the encrypted key-value store against a database that a real service opens, including
 * what reads hide and what is left in the table. Each test gets its own database, a store and a
 * clock that it moves by hand, so expiry and purging need no waiting. Raw SQL goes around the
 * store to look at leftover rows, copy a row, make a write fail or add messages.
 */
import { expect, onTestFinished, test } from 'vitest';
import { DecryptionError } from '@/core/crypto/decryptionErrors';
import { getSodium } from '@/platform/crypto/sodium';
import { DatabaseService } from './databaseService';
import { RATCHET_TABLE, SqliteRatchetStore } from './sealedSessionStore';

const sodium = await getSodium();
const MINUTE = 60_000;
const start = Date.parse('2026-01-01T00:00:00Z');
let accounts = 0;

function newStore() {
  const service = new DatabaseService();
  service.open(`sealed-${++accounts}`);
  onTestFinished(() => service.close());
  // An object, so that a test can change the time for stores that are already open.
  const clock = { now: start };
  const open = (storeKey = new Uint8Array(32).fill(7)) =>
    new SqliteRatchetStore(
      sodium,
      () => service.db(),
      storeKey,
      () => clock.now,
    );
  // Reads the table directly, so it also finds deleted and expired rows, which `keys` leaves out.
  const rows = () =>
    service.withConnection((database) =>
      database.all<{ k: string }>(`SELECT k FROM ${RATCHET_TABLE} ORDER BY k`),
    );
  return {
    service,
    clock,
    store: open(),
    open,
    keysOfAllRows: async () => (await rows()).map(({ k }) => k),
  };
}

test('values can be read until they expire or are deleted, and are then purged', async () => {
  const { store, clock, keysOfAllRows } = newStore();
  await store.write([
    { ns: 'meta', key: 'kept', value: { deep: ['नमस्ते', 1, null] } },
    { ns: 'meta', key: 'short', value: 0, expiresAt: start + 1 },
    { ns: 'meta', key: 'deleted', value: 'x' },
    { ns: 'other', key: 'kept', value: 'y' },
  ]);
  // At `start` the short value has 1 ms left. Its 0 must come back as 0, not as a missing value.
  expect(await store.get('meta', 'kept')).toEqual({ deep: ['नमस्ते', 1, null] });
  expect(await store.get('meta', 'short')).toBe(0);

  // Null only overwrites the row with one that reads skip. The row itself stays until `purge`.
  await store.write([{ ns: 'meta', key: 'deleted', value: null }]);
  clock.now = start + 1;
  expect([await store.get('meta', 'short'), await store.get('meta', 'deleted')]).toEqual([
    null,
    null,
  ]);
  expect(await store.keys('meta')).toEqual(['kept']);

  await store.purge(clock.now);
  // One row from `meta` and one from `other`, because the same key can exist in both.
  expect(await keysOfAllRows()).toEqual(['kept', 'kept']);
  await store.wipe();
  expect(await keysOfAllRows()).toEqual([]);
});

test('a write with thousands of entries stores either all of them or none', async () => {
  const { store, service } = newStore();
  const entries = Array.from({ length: 6000 }, (_, i) => ({ ns: 'opk', key: `${i}`, value: i }));
  await store.write(entries);
  expect(await store.keys('opk')).toHaveLength(6000);

  // Fails on the last entry, when the 5999 before it have already been replaced within the same
  // statement.
  await service.withConnection((database) =>
    database.execute(`CREATE TRIGGER full BEFORE INSERT ON ${RATCHET_TABLE}
      WHEN new.k = '5999' BEGIN SELECT raise(ABORT, 'disk full'); END`),
  );
  await expect(store.write(entries.map((entry) => ({ ...entry, value: 'new' })))).rejects.toThrow(
    'disk full',
  );
  expect(await store.get('opk', '0')).toBe(0);
});

test('a value can be decrypted only in its own row and with the right key', async () => {
  const { store, open, service } = newStore();
  await store.write([{ ns: 'session', key: 'phone', value: 'secret' }]);
  // Copies the ciphertext unchanged to another key. The namespace and key are authenticated with
  // it, so opening it as `tablet` fails.
  await service.withConnection((database) =>
    database.run(
      `INSERT INTO ${RATCHET_TABLE} SELECT ns, 'tablet', v, ref, exp, created FROM ${RATCHET_TABLE}`,
    ),
  );
  const failure = new DecryptionError('Local session store row could not be opened');
  await expect(store.get('session', 'tablet')).rejects.toThrow(failure);
  await expect(open(new Uint8Array(32)).get('session', 'phone')).rejects.toThrow(failure);
  expect(await store.get('session', 'phone')).toBe('secret');
});

test('decrypted texts without a message are purged after ten minutes, except stories', async () => {
  const { store, open, service, clock, keysOfAllRows } = newStore();
  const gone: Record<string, string> = {
    deleted: "deleted_at = '2026'",
    revoked: "revoked_at = '2026'",
    expired: "expires_at = '2026-01-01T00:10:00.000Z'",
  };
  // `unknown` gets no message at all. `stored` gets an update that leaves its message live.
  for (const id of ['stored', ...Object.keys(gone)])
    await service.withConnection((database) =>
      database.execute(`
        INSERT INTO messages (id, conversation_id, sender_device_id, sender_user_id, message_type,
          status, created_at) VALUES ('${id}', '', '', '', '', '', '');
        UPDATE messages SET ${gone[id] ?? 'is_own = 0'} WHERE id = '${id}'`),
    );
  const text = (key: string, ref: string) => ({ ns: 'pt', key, value: 'text', ref });
  await store.write([
    ...['stored', 'unknown', ...Object.keys(gone)].map((id) => text(id, id)),
    text('story:bela|1|phone', 'unknown'),
  ]);

  await store.purge(start);
  // One millisecond too early: the store's first purge was at `start`, less than ten minutes ago.
  await store.purge(start + 10 * MINUTE - 1);
  expect(await keysOfAllRows()).toHaveLength(6);

  // Right after a start, messages that were decrypted before a crash may still have to be stored.
  clock.now = start + 60 * MINUTE;
  // A new store counts from its own first purge, so it keeps even texts that are an hour old.
  await open().purge(clock.now);
  expect(await keysOfAllRows()).toHaveLength(6);

  // Exactly ten minutes after both the first purge and the writes, which is enough. The message
  // that expires at this very moment already counts as gone.
  await store.purge(start + 10 * MINUTE);
  expect(await keysOfAllRows()).toEqual(['stored', 'story:bela|1|phone']);
});
