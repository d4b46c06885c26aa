import { supportedCpuArchitectures } from 'expo-device';
import { DownloadTask, File, Paths } from 'expo-file-system';
import { HttpError } from '@/platform/network/httpError';
import type { LocalFile } from '@/platform/storage/files';
import { HaluDevice } from '../haluDevice';

/** Downloads and installs Android app packages. They are never loaded into memory as a whole. */
export interface Packages {
  /** The processor types whose code this device can run, the best first. */
  abis: readonly string[];
  /**
   * Resumes at the end of the existing file. If the server doesn't support ranges, the file is
   * downloaded from the start. After a failure, the downloaded part is kept. Fails with an
   * `HttpError` if the server refuses.
   */
  download(url: string, file: LocalFile, onProgress: OnProgress): Promise<void>;
  /** Free disk space for downloading and installing, in bytes. */
  freeBytes(): number;
  /** The file's hash in lower-case hexadecimal. */
  sha256(file: LocalFile): Promise<string>;
  /** Whether the file is a newer Halu. Checks its package name, version and signature. */
  isOwn(file: LocalFile): Promise<boolean>;
  /** Opens the system's installer, which asks the person. The result is not reported. */
  openApkInstaller(file: LocalFile): Promise<void>;
}

/** If the server doesn't report the size, `totalBytes` is 0 or less. */
type OnProgress = (writtenBytes: number, totalBytes: number) => void;

const GRANT_READING = 1;

/** Null on platforms without app packages. */
export const packages: Packages | null = {
  abis: supportedCpuArchitectures ?? [],

  async download(url, { uri, size }, onProgress) {
    const file = new File(uri);
    file.parentDirectory.create({ intermediates: true, idempotent: true });
    // To resume, Android only needs the number of bytes that were already downloaded.
    const paused = { url, fileUri: uri, isDirectory: false, resumeData: String(size) };
    const options = {
      onProgress: (bytes: { bytesWritten: number; totalBytes: number }) =>
        onProgress(bytes.bytesWritten, bytes.totalBytes),
    };
    try {
      if (size > 0) await DownloadTask.fromSavable(paused, options).resumeAsync();
      else await new DownloadTask(url, file, options).downloadAsync();
    } catch (error) {
      const status = /HTTP (\d{3})/.exec(String(error))?.[1];
      throw status ? new HttpError(Number(status)) : error;
    }
  },

  freeBytes: () => Paths.availableDiskSpace,
  sha256: ({ uri }) => new File(uri).digest('SHA-256'),
  isOwn: ({ uri }) => HaluDevice.isOwnUpdate(uri),

  async openApkInstaller({ uri }) {
    const { startActivityAsync } = await import('expo-intent-launcher');
    await startActivityAsync('android.intent.action.VIEW', {
      data: new File(uri).contentUri,
      type: 'application/vnd.android.package-archive',
      flags: GRANT_READING,
    });
  },
};
