import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { type AndroidConfig, compileModsAsync, type ExportedConfig } from 'expo/config-plugins';
import { expect, onTestFinished, test, vi } from 'vitest';
import release from './release.ts';

type Manifest = AndroidConfig.Manifest.AndroidManifest;

const ROOT = path.resolve(import.meta.dirname, '..');
const prebuild: typeof import('@expo/prebuild-config') = createRequire(import.meta.url)(
  '@expo/prebuild-config',
);
/** The config that Expo builds from `app.json`, with the pending changes to the Android project. */
const readApp = async (): Promise<ExportedConfig> =>
  (await prebuild.getPrebuildConfigAsync(ROOT, { platforms: ['android'] })).exp;
const app = await readApp();

test('a release is signed with our own key or not at all', async () => {
  const gradle = await generate('appBuildGradle', 'build.gradle');
  // First the debug build, then the release.
  expect(gradle.match(/(?<=signingConfig ).*/g)).toEqual([
    'signingConfigs.debug',
    "= signingConfigs.findByName('release')",
  ]);
  expect(gradle).toContain(`versionCode ${app.android?.versionCode}\n`);
  expect(gradle).toContain(`versionName "${app.version}"\n`);
});

test('a recreated window drops its old intent, and a new intent replaces the old one', async () => {
  const activity = await generate('mainActivity', 'src/main/java/com/helloworld/MainActivity.kt');
  const places = [
    'import android.content.Intent\n',
    'fun onNewIntent(',
    'setIntent(intent)',
    'super.onNewIntent(intent)',
    'fun onCreate(',
    'intent = Intent()',
    'super.onCreate(',
  ].map((code) => activity.indexOf(code));
  expect(places).not.toContain(-1);
  expect(places).toEqual(places.toSorted((a, b) => a - b));
});

test('shared links open Halu if the build knows their hosts', async () => {
  const claimed = async () => {
    const { manifest } = await introspect(await readApp());
    const filters = manifest.application?.[0]?.activity?.[0]?.['intent-filter'] ?? [];
    return filters
      .filter(({ $ }) => $?.['android:autoVerify'])
      .flatMap(({ data = [] }) => data.map(({ $ }) => Object.values($).join(' ')));
  };
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('EXPO_PUBLIC_WEB_URL', '');
  expect(await claimed()).toEqual([]);
  vi.stubEnv('EXPO_PUBLIC_WEB_URL', 'https://Halu.example/');
  vi.stubEnv('EXPO_PUBLIC_INVITE_HOST', 'go.halu.example');
  expect(await claimed()).toEqual([
    'https halu.example /join/',
    'https halu.example /u/',
    'https halu.example /s/',
    'https halu.example /space/',
    'https halu.example /channels/',
    'https go.halu.example /join/',
    'https go.halu.example /channels/',
  ]);
});

test('each newer version has a higher version code', () => {
  const numberOf = (version: string) =>
    release({ name: 'Halu', slug: 'halu', version }).android?.versionCode ?? 0;
  const versions = ['1.0.0', '1.0.9', '1.0.10', '1.1.0', '1.999.999', '2.0.0'];
  const numbers = versions.map(numberOf);
  expect(numbers).toEqual([...new Set(numbers)].sort((a, b) => a - b));
  expect(() => numberOf('1.0')).toThrow('three numbers');
});

test('the app has only these permissions, no backups and one exported component', async () => {
  const { manifest } = await introspect(app);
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

/** Returns a file of the generated project, with the changes that Expo and our plugins make. */
async function generate(mod: 'appBuildGradle' | 'mainActivity', file: string): Promise<string> {
  const folder = mkdtempSync(path.join(tmpdir(), 'halu-android-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const template = path.join(ROOT, 'node_modules/expo/template.tgz');
  execFileSync('tar', ['-xzf', template, '-C', folder, '--strip-components=1']);
  const mods = { android: { [mod]: app.mods?.android?.[mod] } };
  await compileModsAsync({ ...app, mods }, { projectRoot: folder });
  return readFileSync(path.join(folder, 'android/app', file), 'utf8');
}

async function introspect(config: ExportedConfig): Promise<Manifest> {
  const options = { projectRoot: ROOT, introspect: true };
  const { _internal } = await compileModsAsync(config, options);
  return Object(_internal).modResults.android.manifest;
}
