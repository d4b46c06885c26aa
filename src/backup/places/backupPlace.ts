export type Destination = 'halu' | 'drive';

export interface BackupFileInfo {
  updatedAt: string | null;
  size: number | null;
}

/** Where a person's one backup file lies. */
export interface BackupPlace {
  /** Null when there is none. */
  info(userId: string): Promise<BackupFileInfo | null>;
  /** The file before it stays until this one is whole. */
  upload(userId: string, bytes: Uint8Array): Promise<void>;
  download(userId: string): Promise<Uint8Array>;
  remove(userId: string): Promise<void>;
}

export class NoBackupError extends Error {
  override name = 'NoBackupError';
}
