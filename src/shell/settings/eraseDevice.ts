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

/** Without an answer the device stays listed, until another one logs it out. */
const REVOKE_LIMIT_MS = 5000;

/**
 * Takes the signed-in account off this device, and nothing of another. It always logs out, and
 * fails when something is left.
 *
 * Whatever has the account's id in the name of its secret, key, file or folder is found without
 * anybody saying so. Only what shares an entry with other accounts needs a line in `removals`.
 */
export async function eraseDevice(): Promise<void> {
  const { userId, deviceId, isDemo } = requireSession();

  await useAuthStore.getState().logoutAfter(async () => {
    sessionService.stop();
    // First, and whatever the line does. What fails here has another try below.
    await Promise.allSettled([databaseService.clearAllData(), ...removals(userId)]);
    if (!isDemo) await within(REVOKE_LIMIT_MS, authRepository.revokeDevice(deviceId));
  });

  // Work that was under way may have written since.
  await databaseService.close();
  const deletion = deleteDatabase(databaseNameOf(userId));
  // On a full phone, the other removals need the space that the database leaves.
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
  // The database goes when it is closed.
  const isOwn = (name: string) => name.includes(userId) && !name.startsWith(databaseNameOf(userId));
  await Promise.all([
    ...files.filter(({ name }) => isOwn(name)).map((file) => file.delete()),
    ...folders.map((inner) => removeFiles(inner, userId)),
  ]);
}
