import { useAuthStore } from '@/core/auth/authStore';
import { requireSession } from '@/core/auth/session';
import { openAccountDatabase } from '@/core/storage/accountDatabase';
import { databaseService } from '@/core/storage/databaseService';
import { messageValues, SAVE_MESSAGE } from '@/core/storage/messageRows';
import { mergeTables } from '@/devices/snapshot/mergeTables';
import { decodeSnapshot } from '@/devices/snapshot/snapshotFormat';
import { getSodium, type Sodium } from '@/platform/crypto/sodium';
import { type BenchRow, compare } from '../../test/bench';
import { oldMessages } from '../../test/history';
import { writeBackup } from './backupService';
import { BACKUP_CHUNK_BYTES, decryptBackup } from './format/backupFile';
import { createRecoverySlot, generateBackupKey } from './format/keySlots';

const TURNS = 3;

/** Measures all work between the device's database and the backup file, without the network. */
export async function bench(): Promise<BenchRow[]> {
  const sodium = await getSodium();
  useAuthStore.getState().loginAsDemo();
  const session = requireSession();
  const messages = Array.from({ length: 20 }, () => oldMessages(crypto.randomUUID(), 5000)).flat();
  await databaseService.saveMessages(messages);
  const source = await databaseService.db();
  const [key, secret] = [generateBackupKey(sodium), { recoverySecret: 'R'.repeat(60) }];
  const slots = [await createRecoverySlot(sodium, key, session.userId, secret.recoverySecret)];
  const backUp = () => writeBackup(session, { key: sodium.to_base64(key), slots }, () => {});
  const file = await backUp();
  const stream = push(sodium, key, file);

  const backingUp = await compare(
    'back up 100,000 messages',
    2,
    async () => [await source.all('SELECT * FROM messages'), push(sodium, key, file)],
    backUp,
    5,
  );

  const values = messages.map(messageValues);
  const insert = SAVE_MESSAGE.slice(0, SAVE_MESSAGE.indexOf('ON CONFLICT'));
  const empty = await Promise.all(
    Array.from({ length: 2 * TURNS }, (_, at) => openAccountDatabase(`new-${at}`)),
  );
  const restoring = await compare(
    'restore 100,000 messages',
    2,
    async () => {
      const state = sodium.crypto_secretstream_xchacha20poly1305_init_pull(stream.header, key);
      for (const record of stream.records)
        sodium.crypto_secretstream_xchacha20poly1305_pull(state, record, null);
      await empty.pop()?.transaction((connection) => connection.runMany(insert, values));
    },
    async () => {
      const { plaintext } = await decryptBackup(sodium, file, secret, session.userId);
      const { tables } = await decodeSnapshot(plaintext, session.userId);
      await empty.pop()?.transaction((connection) => mergeTables(connection, tables, {}, () => {}));
    },
    TURNS,
  );
  return [backingUp, restoring];
}

function push(sodium: Sodium, key: Uint8Array, bytes: Uint8Array) {
  const { state, header } = sodium.crypto_secretstream_xchacha20poly1305_init_push(key);
  const records: Uint8Array[] = [];
  for (let at = 0; at < bytes.length; at += BACKUP_CHUNK_BYTES) {
    const chunk = bytes.subarray(at, at + BACKUP_CHUNK_BYTES);
    records.push(sodium.crypto_secretstream_xchacha20poly1305_push(state, chunk, null, 0));
  }
  return { header, records };
}
