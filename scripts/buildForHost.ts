// Builds the folder `dist` for a static host, with the headers that the host must send and the
// downloads:
// npm run build -- [--notes "What is new"] [Android packages of this version]
import { spawnSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import app from '../app.json' with { type: 'json' };
import { ROOT, writeMiniAppBridge } from './buildWeb.ts';
import { confirmPage } from './confirmPage.ts';
import { checkRelease, lastRelease, writeDownloads } from './downloads.ts';
import { HASHED_FOLDERS, headersFile } from './webHeaders.ts';

const { EXPO_PUBLIC_SUPABASE_URL: backend = '', EXPO_PUBLIC_SUPABASE_ANON_KEY: key } = process.env;
if (!URL.canParse(backend) || !key) {
  console.error(
    'Set EXPO_PUBLIC_SUPABASE_URL and EXPO_PUBLIC_SUPABASE_ANON_KEY to your project’s.',
  );
  process.exit(1);
}

const { version } = app.expo;
const folder = path.join(ROOT, 'dist');
const given = parseArgs({ options: { notes: { type: 'string' } }, allowPositionals: true });
const last = lastRelease(folder, version);
const release = {
  version,
  notes: given.values.notes ?? last.notes,
  packages: given.positionals.length > 0 ? given.positionals : last.packages,
  webUrl: process.env.EXPO_PUBLIC_WEB_URL,
  hasWindowsSetup: process.env.EXPO_PUBLIC_WINDOWS_SETUP === '1',
};
const keyFingerprint = process.env.HALU_KEY_FINGERPRINT;
try {
  checkRelease(release);
  if (keyFingerprint && !/^([\dA-F]{2}:){31}[\dA-F]{2}$/.test(keyFingerprint))
    throw new Error('HALU_KEY_FINGERPRINT must be the key’s SHA-256, as keytool shows it.');
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}

// Keep the previous build until this one is finished, because its packages may be reused.
const unfinished = path.join(ROOT, '.cache/dist');
// Without --clear, the code would keep the settings of an earlier build.
const { status } = spawnSync(
  path.join(ROOT, 'node_modules/.bin/expo'),
  ['export', '--platform', 'web', '--clear', '--output-dir', unfinished],
  {
    cwd: ROOT,
    stdio: 'inherit',
    env: { ...process.env, EXPO_PUBLIC_ANDROID_PACKAGE: release.packages.length > 0 ? '1' : '' },
  },
);
if (status !== 0) process.exit(status ?? 1);
writeFileSync(path.join(unfinished, '_headers'), headersFile(backend));
writeFileSync(path.join(unfinished, 'confirm/index.html'), confirmPage(backend));
// Otherwise, some hosts return the app's page, which browsers then cache for ever as a script.
for (const name of HASHED_FOLDERS) writeFileSync(path.join(unfinished, name, '404.html'), '');
writeMiniAppBridge(unfinished);
await writeDownloads(unfinished, release);
const assetLinks = '.well-known/assetlinks.json';
if (keyFingerprint) writeAssetLinks(keyFingerprint);
else if (existsSync(path.join(folder, assetLinks)))
  cpSync(path.join(folder, assetLinks), path.join(unfinished, assetLinks));
rmSync(folder, { recursive: true, force: true });
renameSync(unfinished, folder);
if (release.packages.length === 0)
  console.warn(`\nNo Android package for ${version}: installed apps won’t find an update.`);

/** With this file, Android lets the links of a host open Halu. */
function writeAssetLinks(fingerprint: string): void {
  const target = {
    namespace: 'android_app',
    package_name: app.expo.android.package,
    sha256_cert_fingerprints: [fingerprint],
  };
  const links = [{ relation: ['delegate_permission/common.handle_all_urls'], target }];
  mkdirSync(path.join(unfinished, '.well-known'), { recursive: true });
  writeFileSync(path.join(unfinished, assetLinks), JSON.stringify(links, null, 2));
}
