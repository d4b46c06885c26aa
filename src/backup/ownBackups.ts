import type { SessionSnapshot } from '@/core/auth/session';
import { serverNow } from '@/core/serverClock';
import { sortingKey } from '@/messages/format/times';
import { databaseOf } from '@/messages/stored/databaseOf';
import { useBackupStore } from './backupStore';
import type { BackupFileInfo, Destination } from './places/backupPlace';
import { PLACES } from './remoteBackup';

/*
 * All devices of an account back up to the same file. Each device stores in its database which
 * backup is its own. That is the one that it last wrote or restored, or that the person has allowed
 * it to replace. Backups and links don't include this table. A device that has lost messages
 * forgets its own backup, because that may still contain them.
 */

const NOTE = 'INSERT INTO own_backups (place, size, written_at, tried_at) VALUES (?, ?, ?, ?)';
/** A file that was written more than this after the start of an upload is from another upload. */
const LONGEST_UPLOAD_MS = 60 * 60_000;
/** For this long after a failed upload, the server can still store what it has received. */
const LATE_ARRIVAL_MS = 60_000;

/**
 * Returns the backup that a new one would replace, unless it is this device's own. The screens show
 * it.
 */
export async function findOthersBackup(
  session: SessionSnapshot,
  place: Destination,
): Promise<BackupFileInfo | null> {
  const file = await PLACES[place].info(session.userId);
  const waitsFor = file && !(await isOwn(session, place, file)) ? file : null;
  useBackupStore.getState().update(session.userId, { waitsFor });
  return waitsFor;
}

async function isOwn(session: SessionSnapshot, place: Destination, file: BackupFileInfo) {
  const database = await databaseOf(session);
  const row = await database.first(
    `SELECT 1 FROM own_backups
    WHERE place = ?1 AND size = ?2 AND (written_at = ?3 OR tried_at > ?3 - ?4)`,
    [place, file.size, sortingKey(file.updatedAt), LONGEST_UPLOAD_MS],
  );
  return row !== null;
}

export async function claimBackup(
  session: SessionSnapshot,
  place: Destination,
  { size, updatedAt }: BackupFileInfo,
): Promise<void> {
  const database = await databaseOf(session);
  await database.transaction(async (connection) => {
    await connection.run('DELETE FROM own_backups WHERE place = ?', [place]);
    await connection.run(NOTE, [place, size, sortingKey(updatedAt), null]);
  });
}

/**
 * Stores size and time before the upload. If its response is lost, only they show whose file it is.
 */
export async function uploadOwnBackup(
  session: SessionSnapshot,
  place: Destination,
  file: Uint8Array,
): Promise<void> {
  const { upload, info } = PLACES[place];
  const database = await databaseOf(session);
  const triedAt = serverNow();
  await database.run(NOTE, [place, file.length, null, triedAt]);
  try {
    await upload(session.userId, file);
  } catch (error) {
    const endsAt = serverNow() + LATE_ARRIVAL_MS;
    await database.run('UPDATE own_backups SET tried_at = ? WHERE place = ? AND tried_at = ?', [
      endsAt - LONGEST_UPLOAD_MS,
      place,
      triedAt,
    ]);
    throw error;
  }
  const stored = await info(session.userId).catch(() => null);
  if (stored?.size === file.length) await claimBackup(session, place, stored);
}
