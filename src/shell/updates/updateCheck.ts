import { HttpError } from '@/platform/network/httpError';
import { inTime } from '@/platform/network/inTime';
import { codeUpdates } from '@/platform/system/codeUpdates';
import { appVersion } from '@/platform/system/device';
import { packages } from '@/platform/system/packages';
import {
  ANDROID_MANIFEST_URL,
  DOWNLOADS_PAGE_URL,
  hasDownloads,
  RELEASE_HOST_URL,
} from './downloadAddresses';
import { type ApkEntry, compareVersions, parseManifest, pickApk } from './updateManifest';

/** A newer version, with the package for this device. */
export interface Offer extends ApkEntry {
  version: string;
  notes?: string;
}

export type UpdateCheckResult =
  | { kind: 'none' }
  | { kind: 'android'; offer: Offer }
  /** Newer code, which is used after a restart. */
  | { kind: 'web' };

/** Without a timeout, a host that doesn't respond would block all later checks. */
const ANSWER_LIMIT_MS = 30_000;

/**
 * False in an installed app that has neither a web host nor over-the-air updates, because there is
 * nowhere to check.
 */
export const canUpdate = !packages || hasDownloads || codeUpdates.overTheAir !== null;

export const installedVersion = (): string => appVersion || '0.0.0';

/** Looks for a newer package first, then for newer code. Throws if the check fails. */
export async function checkForUpdate(): Promise<UpdateCheckResult> {
  const offer = packages && hasDownloads ? await findPackage(packages.abis) : null;
  if (offer) return { kind: 'android', offer };
  return { kind: (await codeUpdates.fetchNewer()) ? 'web' : 'none' };
}

async function findPackage(abis: readonly string[]): Promise<Offer | null> {
  const manifest = parseManifest(await fetchManifest(), {
    trustedPrefixes: [DOWNLOADS_PAGE_URL],
    releaseHost: RELEASE_HOST_URL,
  });
  if (!manifest?.android || compareVersions(manifest.version, installedVersion()) <= 0) return null;
  const entry = pickApk(manifest, abis);
  return entry && { ...entry, version: manifest.version, notes: manifest.notes };
}

const fetchManifest = (): Promise<unknown> =>
  inTime(ANSWER_LIMIT_MS, null, async (signal) => {
    const address = `${ANDROID_MANIFEST_URL}?t=${Date.now()}`;
    const response = await fetch(address, { cache: 'no-store', signal });
    if (!response.ok) throw new HttpError(response.status);
    return response.json();
  });
