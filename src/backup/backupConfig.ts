import { secureStorage } from '@/platform/storage/secureStorage';
import type { BackupSlot } from './format/keySlots';

/**
 * The backup key and its slots. With the key, a new backup needs no secret from the person. The key
 * leaves the device only encrypted, inside the slots.
 */
export interface BackupConfig {
  key: string;
  slots: BackupSlot[];
}

export async function loadConfig(userId: string): Promise<BackupConfig | null> {
  const text = await secureStorage.get(secretKey(userId));
  try {
    const { key, slots } = JSON.parse(text ?? '{}');
    return typeof key === 'string' && Array.isArray(slots) && slots.length > 0
      ? { key, slots }
      : null;
  } catch {
    // Backup then counts as off, and can be set up again.
    return null;
  }
}

export const isBackupConfigured = async (userId: string): Promise<boolean> =>
  (await loadConfig(userId)) !== null;

export const saveConfig = (userId: string, config: BackupConfig): Promise<void> =>
  secureStorage.set(secretKey(userId), JSON.stringify(config));

export const removeConfig = (userId: string): Promise<void> =>
  secureStorage.remove(secretKey(userId));

const secretKey = (userId: string) => `halu.backup.v1.${userId}`;
