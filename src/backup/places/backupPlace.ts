export type Destination = 'halu' | 'drive';

export interface BackupFileInfo {
  updatedAt: string | null;
  size: number | null;
}

/** A place that stores a person's only backup file. */
export interface BackupPlace {
  /** Null when there is no backup. */
  info(userId: string): Promise<BackupFileInfo | null>;
  /** The previous file is kept until the new one is complete. */
  upload(userId: string, bytes: Uint8Array): Promise<void>;
  download(userId: string): Promise<Uint8Array>;
  remove(userId: string): Promise<void>;
}

export class NoBackupError extends Error {
  override name = 'NoBackupError';
}
