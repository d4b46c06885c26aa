import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { type AndroidConfig, compileModsAsync, type ExportedConfig } from 'expo/config-plugins';
import { expect, onTestFinished, test } from 'vitest';
import release from './release.ts';

type Manifest = AndroidConfig.Manifest.AndroidManifest;

const ROOT = path.resolve(import.meta.dirname, '..');
const prebuild: typeof import('@expo/prebuild-config') = createRequire(import.meta.url)(
  '@expo/prebuild-config',
);
/** What Expo makes of `app.json`, with the changes that are due to the Android project. */
const { exp } = await prebuild.getPrebuildConfigAsync(ROOT, { platforms: ['android'] });
const app: ExportedConfig = exp;

test('a release is signed with a key of our own, or not at all', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-android-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const template = path.join(ROOT, 'node_modules/expo/template.tgz');
  execFileSync('tar', ['-xzf', template, '-C', folder, '--strip-components=1']);
  const mods = { android: { appBuildGradle: app.mods?.android?.appBuildGradle } };
  await compileModsAsync({ ...app, mods }, { projectRoot: folder });

  const gradle = readFileSync(path.join(folder, 'android/app/build.gradle'), 'utf8');
  // First those who develop, then the people.
  expect(gradle.match(/(?<=signingConfig ).*/g)).toEqual([
    'signingConfigs.debug',
    "= signingConfigs.findByName('release')",
  ]);
  expect(gradle).toContain(`versionCode ${app.android?.versionCode}\n`);
  expect(gradle).toContain(`versionName "${app.version}"\n`);
});

test('Android takes each newer version for newer', () => {
  const numberOf = (version: string) =>
    release({ name: 'Halu', slug: 'halu', version }).android?.versionCode ?? 0;
  const versions = ['1.0.0', '1.0.9', '1.0.10', '1.1.0', '1.999.999', '2.0.0'];
  const numbers = versions.map(numberOf);
  expect(numbers).toEqual([...new Set(numbers)].sort((a, b) => a - b));
  expect(() => numberOf('1.0')).toThrow('three numbers');
});

test('Halu asks for no other permission, lets no copy be made, and has one way in', async () => {
  const { _internal } = await compileModsAsync(app, { projectRoot: ROOT, introspect: true });
  const { manifest }: Manifest = Object(_internal).modResults.android.manifest;
  const [application] = manifest.application ?? [];
  const asked = manifest['uses-permission']?.filter(({ $ }) => $['tools:node'] !== 'remove');
  expect(asked?.map(({ $ }) => $['android:name'].split('.').pop()).sort()).toEqual([
    'ACCESS_COARSE_LOCATION',
    'ACCESS_FINE_LOCATION',
    'ACCESS_NETWORK_STATE',
    'BLUETOOTH',
    'CAMERA',
    'INTERNET',
    'MODIFY_AUDIO_SETTINGS',
    'READ_CONTACTS',
    'READ_EXTERNAL_STORAGE',
    'RECORD_AUDIO',
    'REQUEST_INSTALL_PACKAGES',
    'USE_BIOMETRIC',
    'USE_FINGERPRINT',
    'VIBRATE',
    'WAKE_LOCK',
    'WRITE_EXTERNAL_STORAGE',
  ]);
  expect(application?.$).toMatchObject({
    'android:allowBackup': 'false',
    'android:dataExtractionRules': '@xml/no_backup',
  });
  const { activity = [], service = [], receiver = [], provider = [] } = Object(application);
  const parts: { $: Record<string, string> }[] = [activity, service, receiver, provider].flat();
  const open = parts.filter(({ $ }) => $['android:exported'] !== 'false');
  expect(open.map(({ $ }) => $['android:name'])).toEqual(['.MainActivity']);
});
