/** What the web host says of the newest version, as far as it can be trusted. */
export interface UpdateManifest {
  version: string;
  notes?: string;
  /** The package that runs on every processor. */
  android?: ApkEntry;
  /** Smaller ones, by the processor that they are made for. */
  apks: Map<string, ApkEntry>;
}

export interface ApkEntry {
  url: string;
  /** In lower case. */
  sha256?: string;
  size?: number;
}

/** Whence packages may come. */
export interface Sources {
  /** Folders, as "https://host/folder/". */
  trustedPrefixes: string[];
  /** As "https://host". */
  releaseHost?: string;
}

const APK_ABIS = ['arm64-v8a', 'armeabi-v7a', 'x86_64', 'x86'];
const VERSION = /^v?\d+(\.\d+){0,3}([-+].*)?$/;
const MAX_NOTES = 2000;
const RELEASE_PATH = /^\/[^/]+\/[^/]+\/releases\/download\/./;
/** Parsers and servers read these as steps to another folder, or drop them. */
const LEADS_ELSEWHERE = /\.\.|\/\.\/|[\\?#\s\p{Cc}]|%(2e|2f|5c)/iu;

/** Null for what is no manifest. Within one, whatever is not valid is left out. */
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

/** `abis` are those of the device, the best first. */
export function pickApk({ apks, android }: UpdateManifest, abis: readonly string[]) {
  return abis.map((abi) => apks.get(abi)).find(Boolean) ?? android ?? null;
}

/** 1 when `a` is newer, -1 when it is older. What follows a "-" or "+" does not count. */
export function compareVersions(a: string, b: string): number {
  const [first, second] = [numbersOf(a), numbersOf(b)];
  for (let i = 0; i < Math.max(first.length, second.length); i++) {
    const difference = (first[i] ?? 0) - (second[i] ?? 0);
    if (difference !== 0) return Math.sign(difference);
  }
  return 0;
}

/** The end of a version can be any text, "-/../x" too. */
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
