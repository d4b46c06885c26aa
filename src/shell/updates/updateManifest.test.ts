/*
 * Checks the rules for a manifest from the web host: which addresses and versions are accepted,
 * which package a device gets, how versions compare and how the file is named. The tests need no
 * network, because each passes plain values to the functions. Most manifests are built by `parse`,
 * which adds a valid version and the shared sources.
 */
import { expect, test } from 'vitest';
import { compareVersions, packageName, parseManifest, pickApk } from './updateManifest';

const sources = { trustedPrefixes: ['https://host/downloads/'], releaseHost: 'https://releases' };
const url = 'https://host/downloads/Halu.apk';
/**
 * The fields come last, so a test can replace the version too.
 */
const parse = (fields: object) => parseManifest({ version: '2', ...fields }, sources);

test.for([
  ['https://host/downloads/a/Halu-2.0.apk', true],
  ['https://releases/owner/repo/releases/download/2.0/Halu.apk', true],
  ['http://host/downloads/x.apk', false],
  ['https://host/other/x.apk', false],
  ['https://host/downloads/x.apk?dl=1.apk', false],
  ['https://host/downloads/x.exe#.apk', false],
  ['https://host/downloads/../x.apk', false],
  ['https://host/downloads/%2e%2E/x.apk', false],
  ['https://host/downloads/.\t./x.apk', false],
  ['https://host/downloads/a%2f.%2e%5cx.apk', false],
  ['https://releases/owner/repo/archive/x.apk', false],
  ['https://releases/owner/repo/releases/download/../../raw/x.apk', false],
  ['https://releases/owner/repo\\raw/releases/download/x.apk', false],
  ['https://releases.evil/owner/repo/releases/download/x.apk', false],
] as const)('a package at %s is accepted: %s', ([url, isAccepted]) => {
  // A refused address removes only the package, and an accepted one must come back unchanged.
  expect(parse({ android: { url } })?.android?.url).toBe(isAccepted ? url : undefined);
});

test('a whole host is not accepted as a trusted folder', () => {
  // The address does start with this prefix, so it is refused only because the prefix names no
  // folder.
  const manifest = { version: '2', android: { url } };
  expect(parseManifest(manifest, { trustedPrefixes: ['https://host/'] })?.android).toBeUndefined();
});

test('an invalid version refuses the whole manifest, and other invalid fields are skipped', () => {
  for (const version of ['V1.4.2', '1.4.2.0.1', '1..2', '', 2])
    expect(parse({ version })).toBeNull();
  expect(parseManifest(null, sources)).toBeNull();
  // `toEqual` ignores undefined fields, so the digest with 63 digits and the size given as text
  // are simply absent below. The type `mips` is dropped because it is not among the known ones.
  expect(
    parse({
      version: 'v1.4.2',
      notes: 'n'.repeat(5000),
      android: { url, sha256: 'a'.repeat(63), size: '12' },
      apks: { x86: { url, sha256: 'A'.repeat(64), size: 12 }, x86_64: null, mips: { url } },
    }),
  ).toEqual({
    version: '1.4.2',
    notes: 'n'.repeat(2000),
    android: { url },
    apks: new Map([['x86', { url, sha256: 'a'.repeat(64), size: 12 }]]),
  });
});

test('the package for the best processor type is chosen, or else the one for all types', () => {
  const apks = { 'armeabi-v7a': { url, size: 1 }, x86: { url, size: 2 } };
  const manifest = parse({ android: { url, size: 3 }, apks });
  // The sizes tell the packages apart. There is none for x86_64, so the next type, x86, gives 2.
  // Nothing fits arm64-v8a, so the general package gives 3.
  const sizeFor = (...abis: string[]) => manifest && pickApk(manifest, abis)?.size;
  expect([sizeFor('x86_64', 'x86', 'armeabi-v7a'), sizeFor('arm64-v8a')]).toEqual([2, 3]);
});

test.for([
  ['1.10', '1.9', 1],
  ['1.0', '1.0.1', -1],
  ['v1.0', '1.0.0', 0],
  ['2.0.0-beta.1', '2.0.0', 0],
  ['1.x', '1.0', 0],
] as const)('comparing version %s with %s returns %s', ([a, b, order]) => {
  // Parts are compared as numbers, so 10 is above 9. Missing parts and parts that are not numbers
  // count as 0.
  expect(compareVersions(a, b)).toBe(order);
});

test("a version can't lead the package's file out of its folder", () => {
  // Both kinds of slash become "_". The dots may stay, because without a slash they name no other
  // folder.
  expect(packageName('2.0-/../../SQLite\\x')).toBe('Halu-2.0-_.._.._SQLite_x.apk');
});
