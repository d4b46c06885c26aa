/*
 * Puts stored rows from a fixture into a database and lets the current code read messages from the
 * same fixture. It fails when a change to the code makes the stored sessions or envelopes
 * unreadable. The fixture has to stay as it was written: with data made anew by the current code,
 * the test would no longer show that older data can be read.
 */
import { expect, test } from 'vitest';
import { openAccountDatabase } from '@/core/storage/accountDatabase';
import { RATCHET_TABLE, SqliteRatchetStore } from '@/core/storage/sealedSessionStore';
import { getSodium } from '@/platform/crypto/sodium';
import written from './formats.fixture.json';
import { generateSigningKeyPair } from './identityKeys';
import { SessionManager } from './sessionManager';

test('stored sessions and sent messages can be read by every later version', async () => {
  const sodium = await getSodium();
  const database = await openAccountDatabase('formats');
  const storeKey = sodium.from_base64(written.storeKey);
  const store = new SqliteRatchetStore(sodium, async () => database, storeKey);
  // Removes rows that are already there, so it has to come before the insert.
  await store.wipe();
  // Written with plain SQL and not through the store, so that the current code opens the fixture's
  // sealed values and not ones it has just sealed itself.
  await database.runMany(
    `INSERT INTO ${RATCHET_TABLE} (ns, k, v, created) VALUES (?, ?, ?, 0)`,
    written.rows.map(({ ns, k, v }) => [ns, k, v]),
  );
  const { deviceId, identity, onSession, opening, fixed, ashaKey, chitraKey } = written;
  const manager = new SessionManager({
    sodium,
    local: { userId: 'bela', deviceId, identity, signing: generateSigningKeyPair(sodium) },
    store,
    directory: { trusted: async () => null, pinSigningKey: async () => {} },
    server: { claimBundles: async () => [] },
    renewIfRestored: async () => {},
  });
  const read = ({ context, envelope }: typeof opening, senderKey: string) =>
    manager.decrypt(context, envelope, senderKey);

  expect(await read(onSession, ashaKey)).toBe('on a session that is there');
  expect(await read(opening, chitraKey)).toBe('opens a session');
  expect(await read(fixed, chitraKey)).toBe('without a session');
});
