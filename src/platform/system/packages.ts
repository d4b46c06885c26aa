import { supportedCpuArchitectures } from 'expo-device';
import { DownloadTask, File, Paths } from 'expo-file-system';
import { HttpError } from '@/platform/network/httpError';
import type { LocalFile } from '@/platform/storage/files';
import { HaluDevice } from '../haluDevice';

/** Fetches and installs the packages in which Android gets its apps. None passes through memory. */
export interface Packages {
  /** The kinds of processor whose code runs here, the best first. */
  abis: readonly string[];
  /**
   * Goes on where the file ends; a server that does not take ranges writes it anew. What has come
   * stays when it fails, with an `HttpError` where the server refuses.
   */
  download(url: string, file: LocalFile, onProgress: OnProgress): Promise<void>;
  /** Free space for downloads and for installing. */
  freeBytes(): number;
  /** In lower-case hexadecimal. */
  sha256(file: LocalFile): Promise<string>;
  /** Whether the file is a package of Halu, by its name and its signature. */
  isOwn(file: LocalFile): Promise<boolean>;
  /** The system asks the person, and does not tell what came of it. */
  openApkInstaller(file: LocalFile): Promise<void>;
}

/** The total is not above 0 where the server does not tell it. */
type OnProgress = (writtenBytes: number, totalBytes: number) => void;

const GRANT_READING = 1;

/** Null where apps are not installed. */
export const packages: Packages | null = {
  abis: supportedCpuArchitectures ?? [],

  async download(url, { uri, size }, onProgress) {
    const file = new File(uri);
    file.parentDirectory.create({ intermediates: true, idempotent: true });
    // All that Android needs to go on is the number of bytes that are there.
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
  isOwn: ({ uri }) => HaluDevice.isOwnPackage(uri),

  async openApkInstaller({ uri }) {
    const { startActivityAsync } = await import('expo-intent-launcher');
    await startActivityAsync('android.intent.action.VIEW', {
      data: new File(uri).contentUri,
      type: 'application/vnd.android.package-archive',
      flags: GRANT_READING,
    });
  },
};
