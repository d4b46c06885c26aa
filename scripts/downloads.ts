import { createHash } from 'node:crypto';
import {
  copyFileSync,
  createReadStream,
  existsSync,
  mkdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import type { ApkEntry } from '../src/shell/updates/updateManifest.ts';
import { downloadsPage } from './downloadsPage.ts';

export interface Release {
  version: string;
  notes?: string;
  /** Paths. A package with a processor in its name ("app-x86-release.apk") is only for that one. */
  packages: string[];
  /** Address of the web host, which installed apps trust. Only needed with packages. */
  webUrl?: string;
  /** Whether somebody adds "Halu-Setup.exe" to the downloads. */
  hasWindowsSetup?: boolean;
}

interface GradleOutput {
  elements: { outputFile: string; versionName?: string }[];
}

/** Throws an error if something is wrong with a release, before anything is built. */
export function checkRelease({ version, packages, webUrl = '' }: Release): void {
  if (packages.length === 0) return;
  if (!/^https:\/\/[^/]+\/*$/.test(webUrl.trim()))
    throw new Error(
      'Set EXPO_PUBLIC_WEB_URL to the https address of the web host, without a path. The Android packages in this release need it.',
    );
  for (const file of packages) {
    if (!file.endsWith('.apk')) throw new Error(`${file} is not an Android package.`);
    if (!statSync(file, { throwIfNoEntry: false })?.size)
      throw new Error(
        `${file} is missing. Name the Android packages again: npm run build -- path/to/app-release.apk`,
      );
    const built = notedVersion(file);
    // Otherwise, phones would install the older package again and again.
    if (built && built !== version)
      throw new Error(
        `${file} is version ${built}, not ${version}. Build it again, beginning with: npx expo prebuild --clean --platform android`,
      );
  }
  const abis = packages.map(abiOf);
  if (!abis.includes(undefined) || new Set(abis).size < abis.length)
    throw new Error('Name one package for all processors, and at most one for each of them.');
}

/** Returns the version that Gradle has written beside the package. */
function notedVersion(apk: string): string | undefined {
  const file = path.join(path.dirname(apk), 'output-metadata.json');
  if (!existsSync(file)) return undefined;
  const { elements }: GradleOutput = JSON.parse(readFileSync(file, 'utf8'));
  return elements.find(({ outputFile }) => outputFile === path.basename(apk))?.versionName;
}

/** Returns what an earlier build has published for this version. A web-only build keeps it. */
export function lastRelease(site: string, version: string): Pick<Release, 'notes' | 'packages'> {
  const folder = path.join(site, 'downloads');
  const file = path.join(folder, 'halu-update.json');
  const last = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
  if (last.version !== version) return { packages: [] };
  const entries: ApkEntry[] = [last.android ?? [], ...Object.values(last.apks)].flat();
  return {
    notes: last.notes,
    packages: entries.map(({ url }) => path.join(folder, path.basename(url))),
  };
}

/** Writes the folder `downloads`, with a page for people and a manifest for installed apps. */
export async function writeDownloads(site: string, release: Release): Promise<void> {
  const { version, notes, packages, webUrl = '' } = release;
  const folder = path.join(site, 'downloads');
  mkdirSync(folder, { recursive: true });

  let android: ApkEntry | undefined;
  const apks: Record<string, ApkEntry> = {};
  for (const file of packages) {
    const abi = abiOf(file);
    // Contains the version, so that a download resumed after a release never mixes two files.
    const name = abi ? `Halu-${version}-${abi}.apk` : `Halu-${version}.apk`;
    copyFileSync(file, path.join(folder, name));
    const url = `${new URL(webUrl).origin}/downloads/${name}`;
    const entry = { url, sha256: await sha256(file), size: statSync(file).size };
    if (abi) apks[abi] = entry;
    else {
      android = entry;
      copyFileSync(file, path.join(folder, 'Halu.apk'));
    }
  }

  const manifest = JSON.stringify({ version, notes, android, apks }, null, 2);
  writeFileSync(path.join(folder, 'halu-update.json'), `${manifest}\n`);
  writeFileSync(path.join(folder, 'index.html'), downloadsPage({ ...release, android }));
}

const abiOf = (file: string) => /arm64-v8a|armeabi-v7a|x86_64|x86/.exec(path.basename(file))?.[0];

async function sha256(file: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const piece of createReadStream(file)) hash.update(piece);
  return hash.digest('hex');
}
