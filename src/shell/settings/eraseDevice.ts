import { backupStoreReady, useBackupStore } from '@/backup/backupStore';
import { authRepository } from '@/core/auth/authRepository';
import { useAuthStore } from '@/core/auth/authStore';
import { requireSession } from '@/core/auth/session';
import { sessionService } from '@/core/crypto/sessionService';
import { databaseNameOf } from '@/core/storage/accountDatabase';
import { databaseService } from '@/core/storage/databaseService';
import { within } from '@/core/within';
import { stickerService } from '@/media/pickers/stickers/stickerService';
import { deleteDatabase } from '@/platform/storage/database';
import { cacheFolder, documentFolder, type Folder } from '@/platform/storage/files';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import { secureStorage } from '@/platform/storage/secureStorage';

/**
 * If the server doesn't respond in time, the account still lists this device until another device
 * logs it out.
 */
const REVOKE_LIMIT_MS = 5000;

/**
 * Deletes all data of the signed-in account from this device, and none of other accounts. It always
 * logs out, and fails if something is left.
 *
 * Secrets, keys, files and folders with the account's id in their name are found automatically.
 * Only entries that accounts share need a line in `removals`.
 */
export async function eraseDevice(): Promise<void> {
  const { userId, deviceId, isDemo } = requireSession();

  await useAuthStore.getState().logoutAfter(async () => {
    sessionService.stop();
    // Delete the data first, because the server may not respond. Failed deletions are retried
    // below.
    await Promise.allSettled([databaseService.clearAllData(), ...removals(userId)]);
    if (!isDemo) await within(REVOKE_LIMIT_MS, authRepository.revokeDevice(deviceId));
  });

  // Unfinished work may have stored something after the first deletion.
  await databaseService.close();
  const deletion = deleteDatabase(databaseNameOf(userId));
  // On a full phone, the other removals need the space that deleting the database frees.
  await Promise.allSettled([deletion]);
  await Promise.all([deletion, ...removals(userId)]);
}

const removals = (userId: string): Promise<unknown>[] => [
  removeSecretsAndValues(userId),
  removeFiles(cacheFolder, userId),
  removeFiles(documentFolder, userId),
  stickerService.removeAccount(userId),
  backupStoreReady().then(() => useBackupStore.getState().clear(userId)),
];

async function removeSecretsAndValues(userId: string): Promise<void> {
  const isOwn = (key: string) => key.includes(userId);
  const secrets = (await secureStorage.keys()).filter(isOwn);
  await Promise.all(secrets.map((key) => secureStorage.remove(key)));
  const values = (await keyValueStore.getAllKeys()).filter(isOwn);
  await Promise.all(values.map((key) => keyValueStore.removeItem(key)));
}

async function removeFiles(folder: Folder, userId: string): Promise<void> {
  if (folder.name.includes(userId)) return folder.delete();
  const { files, folders } = folder.list();
  // The database is deleted separately, after it has been closed.
  const isOwn = (name: string) => name.includes(userId) && !name.startsWith(databaseNameOf(userId));
  await Promise.all([
    ...files.filter(({ name }) => isOwn(name)).map((file) => file.delete()),
    ...folders.map((inner) => removeFiles(inner, userId)),
  ]);
}
