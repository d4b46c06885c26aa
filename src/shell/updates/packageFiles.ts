import { readJson } from '@/messages/format/untrusted';
import { HttpError } from '@/platform/network/httpError';
import { documentFolder, type LocalFile } from '@/platform/storage/files';
import { keyValueStore } from '@/platform/storage/keyValueStore';
import type { Packages } from '@/platform/system/packages';
import { installedVersion, type Offer } from './updateCheck';
import { compareVersions, packageName } from './updateManifest';

/** The source of the package in the folder. The size of its file shows how much was downloaded. */
interface SavedDownload {
  version: string;
  url: string;
}

const SAVED_KEY = 'halu.update.download';

const folder = documentFolder.folder('updates');

export const fileOf = ({ version }: Offer): LocalFile => folder.file(packageName(version));

/**
 * Returns how much of the package was downloaded, from 0 to 1. It is 1 only if the file is exactly
 * the published one.
 */
export async function progressOnDisk(packages: Packages, offer: Offer): Promise<number> {
  const { size } = fileOf(offer);
  if (!offer.size || !(await isBegun(offer))) return 0;
  if (size < offer.size) return Math.min(0.99, size / offer.size);
  if (await isIntact(packages, offer)) return 1;
  await removePackages();
  return 0;
}

/**
 * Downloads the package, or resumes an earlier attempt. A file that differs from the published one
 * is deleted.
 */
export async function fetchPackage(
  packages: Packages,
  offer: Offer,
  onProgress: (fraction: number) => void,
): Promise<void> {
  const { version, url, size = 0 } = offer;
  const file = fileOf(offer);
  const download = () =>
    packages.download(url, file, (written, told) => {
      const total = told > 0 ? told : size;
      if (total > 0) onProgress(Math.min(1, written / total));
    });

  if (!(await isBegun(offer))) {
    await removePackages();
    await keyValueStore.setItem(SAVED_KEY, JSON.stringify({ version, url }));
  }
  // To install the package, Android makes a copy of it.
  const neededBytes = size - file.size + size;
  if (packages.freeBytes() < neededBytes) throw new Error('No room for the update: disk is full');
  const isResumed = file.size > 0;
  try {
    await download();
  } catch (error) {
    // After a server error, resuming may work later. But a host that refuses to resume will always
    // refuse, so start over.
    const isRefused = error instanceof HttpError && error.status < 500;
    if (!isResumed || !isRefused) throw error;
    await file.delete();
    await download();
  }
  if (await isIntact(packages, offer)) return;
  await file.delete();
  throw new Error('Download was incomplete');
}

/** Called at the start. Deletes the package if its version is already installed. */
export async function removeInstalledPackage(): Promise<void> {
  const saved = await readSaved();
  if (saved && compareVersions(saved.version, installedVersion()) <= 0) await removePackages();
}

export async function removePackages(): Promise<void> {
  // If something can't be deleted, the next check retries.
  await Promise.allSettled([folder.delete(), keyValueStore.removeItem(SAVED_KEY)]);
}

async function isIntact(packages: Packages, offer: Offer): Promise<boolean> {
  const file = fileOf(offer);
  if (offer.size && file.size !== offer.size) return false;
  return !offer.sha256 || (await packages.sha256(file)) === offer.sha256;
}

async function isBegun({ version, url }: Offer): Promise<boolean> {
  const saved = await readSaved();
  return saved?.version === version && saved.url === url;
}

async function readSaved(): Promise<SavedDownload | null> {
  const text = await keyValueStore.getItem(SAVED_KEY).catch(() => null);
  const { version, url } = Object(readJson(text ?? 'null'));
  return typeof version === 'string' && typeof url === 'string' ? { version, url } : null;
}
