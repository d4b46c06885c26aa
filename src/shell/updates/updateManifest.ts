/** The web host's description of the newest version. Contains only fields that were checked. */
export interface UpdateManifest {
  version: string;
  notes?: string;
  /** The package for all processor types. */
  android?: ApkEntry;
  /** Smaller packages by processor type. */
  apks: Map<string, ApkEntry>;
}

export interface ApkEntry {
  url: string;
  /** Hexadecimal, in lower case. */
  sha256?: string;
  size?: number;
}

/** The addresses from which packages may be downloaded. */
export interface Sources {
  /** Folders, such as "https://host/folder/". */
  trustedPrefixes: string[];
  /** A host with releases, such as "https://host". */
  releaseHost?: string;
}

const APK_ABIS = ['arm64-v8a', 'armeabi-v7a', 'x86_64', 'x86'];
const VERSION = /^v?\d+(\.\d+){0,3}([-+].*)?$/;
const MAX_NOTES = 2000;
const RELEASE_PATH = /^\/[^/]+\/[^/]+\/releases\/download\/./;
/**
 * Parts of an address that parsers or servers would remove, or treat as a step to another folder.
 */
const LEADS_ELSEWHERE = /\.\.|\/\.\/|[\\?#\s\p{Cc}]|%(2e|2f|5c)/iu;

/** Returns null if `raw` is not a valid manifest. Skips other invalid fields. */
export function parseManifest(raw: unknown, sources: Sources): UpdateManifest | null {
  const { version, notes, android, apks } = fieldsOf(raw);
  if (typeof version !== 'string' || !VERSION.test(version)) return null;
  const entries = APK_ABIS.flatMap((abi) => {
    const entry = parseEntry(fieldsOf(apks)[abi], sources);
    return entry ? [[abi, entry] as const] : [];
  });
  return {
    version: version.replace(/^v/, ''),
    notes: typeof notes === 'string' ? notes.slice(0, MAX_NOTES) : undefined,
    android: parseEntry(android, sources),
    apks: new Map(entries),
  };
}

/**
 * Returns the package for this device, or null. `abis` are the device's processor types, the best
 * first.
 */
export function pickApk({ apks, android }: UpdateManifest, abis: readonly string[]) {
  return abis.map((abi) => apks.get(abi)).find(Boolean) ?? android ?? null;
}

/**
 * Returns 1 if `a` is newer, -1 if it is older, and 0 otherwise. Ignores everything after a "-" or
 * "+".
 */
export function compareVersions(a: string, b: string): number {
  const [first, second] = [numbersOf(a), numbersOf(b)];
  for (let i = 0; i < Math.max(first.length, second.length); i++) {
    const difference = (first[i] ?? 0) - (second[i] ?? 0);
    if (difference !== 0) return Math.sign(difference);
  }
  return 0;
}

/** Replaces unsafe characters, because the end of a version can be any text, even "-/../x". */
export const packageName = (version: string): string =>
  `Halu-${version.replace(/[^\w.+-]/g, '_').slice(0, 64)}.apk`;

function parseEntry(raw: unknown, sources: Sources): ApkEntry | undefined {
  const { url, sha256, size } = fieldsOf(raw);
  if (typeof url !== 'string' || !isTrusted(url, sources)) return undefined;
  const isDigest = typeof sha256 === 'string' && /^[\da-f]{64}$/i.test(sha256);
  return {
    url,
    sha256: isDigest ? sha256.toLowerCase() : undefined,
    size: typeof size === 'number' && size > 0 ? size : undefined,
  };
}

function isTrusted(url: string, { trustedPrefixes, releaseHost }: Sources): boolean {
  if (!url.startsWith('https://') || !url.endsWith('.apk') || LEADS_ELSEWHERE.test(url))
    return false;
  if (releaseHost && url.startsWith(releaseHost))
    if (RELEASE_PATH.test(url.slice(releaseHost.length))) return true;
  return trustedPrefixes.some(
    (prefix) => /^https:\/\/[^/]+\/./.test(prefix) && url.startsWith(prefix),
  );
}

const fieldsOf = (raw: unknown): Record<string, unknown> =>
  typeof raw === 'object' ? { ...raw } : {};

const numbersOf = (version: string) =>
  version
    .replace(/^v|[-+].*/gis, '')
    .split('.')
    .map((part) => Number.parseInt(part, 10) || 0);
