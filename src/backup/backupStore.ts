import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import type { BackupMethod } from './format/keySlots';
import type { BackupFileInfo, Destination } from './places/backupPlace';

export const AUTO_BACKUP_INTERVAL_MS = 24 * 3600_000;

/** The backup settings and state of one account on this device. */
export interface BackupStatus {
  /** Empty while backup is off. */
  methods: BackupMethod[];
  lastBackupAt: string | null;
  lastBackupBytes: number | null;
  autoDaily: boolean;
  restoreOfferHandled: boolean;
  destination: Destination;
  /** A backup that this device didn't make. It is replaced only if the person agrees. */
  waitsFor: BackupFileInfo | null;
  /** Why the last try failed, if a retry fails too until the person changes something. */
  failure: { reason: string; at: string } | null;
}

export const EMPTY_BACKUP_STATUS: BackupStatus = {
  methods: [],
  lastBackupAt: null,
  lastBackupBytes: null,
  autoDaily: true,
  restoreOfferHandled: false,
  destination: 'halu',
  waitsFor: null,
  failure: null,
};

interface BackupState {
  byUser: Record<string, BackupStatus>;
  update(userId: string, patch: Partial<BackupStatus>): void;
  clear(userId: string): void;
}

export const useBackupStore = create<BackupState>()(
  persist(
    (set) => ({
      byUser: {},
      update: (userId, patch) =>
        set(({ byUser }) => ({
          byUser: { ...byUser, [userId]: { ...EMPTY_BACKUP_STATUS, ...byUser[userId], ...patch } },
        })),
      clear: (userId) => set(({ byUser: { [userId]: _, ...byUser } }) => ({ byUser })),
    }),
    { name: 'halu-backup', storage: createJSONStorage(() => keyValueStore) },
  ),
);

export const backupStatus = (userId: string): BackupStatus =>
  useBackupStore.getState().byUser[userId] ?? EMPTY_BACKUP_STATUS;

export const useBackupStatus = (userId = ''): BackupStatus =>
  useBackupStore(({ byUser }) => byUser[userId] ?? EMPTY_BACKUP_STATUS);

export async function backupStoreReady(): Promise<void> {
  if (!useBackupStore.persist.hasHydrated()) await useBackupStore.persist.rehydrate();
}

export function isAutoBackupDue(status: BackupStatus, now = Date.now()): boolean {
  if (!status.autoDaily || status.methods.length === 0) return false;
  return [status.lastBackupAt, status.failure?.at].every((time) => {
    const age = now - Date.parse(time ?? '');
    // A backup is also due when there was none, its time is invalid, or the clock was ahead.
    return !(age >= 0 && age < AUTO_BACKUP_INTERVAL_MS);
  });
}
