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

/** The newest of both places. One that cannot be asked counts only when the other has none. */
export async function getRemoteBackupInfo(userId: string): Promise<RemoteBackupInfo | null> {
  await backupStoreReady();
  const sources: Destination[] =
    backupStatus(userId).destination === 'drive' ? ['drive', 'halu'] : ['halu', 'drive'];
  const answers = await Promise.allSettled(
    sources.map(async (source) => {
      const info = await PLACES[source].info(userId);
      return info && { ...info, source };
    }),
  );
  const [newest] = answers
    .flatMap((answer) => (answer.status === 'fulfilled' && answer.value) || [])
    .sort((one, other) => compareDesc(one.updatedAt, other.updatedAt));
  const failure = answers.find((answer) => answer.status === 'rejected');
  if (!newest && failure) throw failure.reason;
  return newest ?? null;
}

export async function downloadBackup(userId: string): Promise<Uint8Array> {
  const newest = await getRemoteBackupInfo(userId);
  if (!newest) throw new NoBackupError('No backup found for this account.');
  return PLACES[newest.source].download(userId);
}
