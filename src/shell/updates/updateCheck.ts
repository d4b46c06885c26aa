import { HttpError } from '@/platform/network/httpError';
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

/** A newer version, with the package that suits this device. */
export interface Offer extends ApkEntry {
  version: string;
  notes?: string;
}

export type UpdateCheckResult =
  | { kind: 'none' }
  | { kind: 'android'; offer: Offer }
  /** A restart brings newer code. */
  | { kind: 'web' };

/** A host that does not answer must not keep all later checks from running. */
const ANSWER_LIMIT_MS = 30_000;

/** An installed app that was told of no web host and no service has nobody to ask. */
export const canUpdate = !packages || hasDownloads || codeUpdates.overTheAir !== null;

export const installedVersion = (): string => appVersion || '0.0.0';

/** A newer package comes before newer code. Fails where it could not find out. */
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

async function fetchManifest(): Promise<unknown> {
  const waiting = new AbortController();
  const timer = setTimeout(() => waiting.abort(), ANSWER_LIMIT_MS);
  try {
    const response = await fetch(`${ANDROID_MANIFEST_URL}?t=${Date.now()}`, {
      cache: 'no-store',
      signal: waiting.signal,
    });
    if (!response.ok) throw new HttpError(response.status);
    return await response.json();
  } finally {
    clearTimeout(timer);
  }
}
