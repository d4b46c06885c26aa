/*
 * Treats the two backup places as one: it asks both at the same time, sorts their answers by age
 * and downloads from the newest or from a given place.
 */
import { compareDesc } from '@/messages/format/times';
import { backupStatus, backupStoreReady } from './backupStore';
import {
  type BackupFileInfo,
  type BackupPlace,
  type Destination,
  NoBackupError,
} from './places/backupPlace';
import { googleDrive } from './places/googleDrive';
import { haluCloud } from './places/haluCloud';

export interface RemoteBackupInfo extends BackupFileInfo {
  source: Destination;
}

export const PLACES: Record<Destination, BackupPlace> = { halu: haluCloud, drive: googleDrive };

/**
 * The backups in both places, with the newest first. Throws when a place cannot be reached and the
 * other one has no backup.
 */
export async function findBackups(userId: string): Promise<RemoteBackupInfo[]> {
  await backupStoreReady();
  // The place in use goes first. The sort below is stable, so that place stays first when both
  // times compare as equal. The store must be ready before its destination is read.
  const sources: Destination[] =
    backupStatus(userId).destination === 'drive' ? ['drive', 'halu'] : ['halu', 'drive'];
  const answers = await Promise.allSettled(
    sources.map(async (source) => {
      const info = await PLACES[source].info(userId);
      return info && { ...info, source };
    }),
  );
  // Drops failed places and those that answered null.
  const found = answers
    .flatMap((answer) => (answer.status === 'fulfilled' && answer.value) || [])
    .sort((one, other) => compareDesc(one.updatedAt, other.updatedAt));
  const failure = answers.find((answer) => answer.status === 'rejected');
  // If Drive fails and the cloud has a file, that file is returned and the failure stays silent.
  // If the cloud has none, Drive's error is thrown, so that "no backup" isn't claimed without
  // knowing.
  if (found.length === 0 && failure) throw failure.reason;
  return found;
}

export const getRemoteBackupInfo = async (userId: string): Promise<RemoteBackupInfo | null> =>
  (await findBackups(userId))[0] ?? null;

/** Downloads the newest backup, unless a place is given. */
export async function downloadBackup(userId: string, from?: Destination): Promise<Uint8Array> {
  const source = from ?? (await getRemoteBackupInfo(userId))?.source;
  if (!source) throw new NoBackupError('No backup found for this account.');
  return PLACES[source].download(userId);
}
