import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  existsSync,
  globSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { PUBLIC_KEY } from '../dev-backend/tokens.ts';
import { BRIDGE_CLIENT_JS } from '../src/extensions/miniApps/page/bridgeClient.ts';

export const ROOT = path.resolve(import.meta.dirname, '..');
const SOURCES = [
  'src/**',
  'assets/**',
  'public/**',
  'modules/*/src/**',
  'app.json',
  'metro.config.js',
  'package-lock.json',
];
const FOR_TESTS = /\.(test|bench|fixture|node)\.\w+$/;
const DAY_MS = 24 * 3600_000;
export const SETTINGS = {
  CI: '1',
  EXPO_OFFLINE: '1',
  EXPO_PUBLIC_SUPABASE_URL: '/',
  EXPO_PUBLIC_SUPABASE_ANON_KEY: PUBLIC_KEY,
  EXPO_PUBLIC_GOOGLE_API_URL: '/google',
  // Calls on one machine need no public address.
  EXPO_PUBLIC_STUN_HOSTS: '',
  // The next build reuses the compiled code in this folder.
  TMPDIR: path.join(ROOT, '.cache'),
};

/**
 * Exports the app for the browser as the stand-in backend serves it, with the backend at the page's
 * own address. Returns its folder, and builds only if a source has changed.
 */
export async function buildWeb(): Promise<string> {
  const builds = path.join(ROOT, '.cache/web');
  const folder = path.join(builds, hashSources());
  if (existsSync(folder)) return folder;

  console.log('Building the app for the browser. The first time, this takes about two minutes.');
  const unfinished = path.join(ROOT, `.cache/web-${process.pid}`);
  try {
    await exportWeb(ROOT, unfinished);
    writeMiniAppBridge(unfinished);
    removeOldBuilds(builds);
    mkdirSync(builds, { recursive: true });
    if (!existsSync(folder)) renameSync(unfinished, folder);
  } finally {
    rmSync(unfinished, { recursive: true, force: true });
  }
  return folder;
}

export async function exportWeb(project: string, folder: string): Promise<void> {
  mkdirSync(SETTINGS.TMPDIR, { recursive: true });
  const expo = path.join(ROOT, 'node_modules/.bin/expo');
  // The maps show the browser's tools, and our tests, which sources a script contains.
  const task = ['export', '--platform', 'web', '--source-maps', '--output-dir', folder];
  await promisify(execFile)(expo, task, {
    cwd: project,
    env: { ...process.env, ...SETTINGS },
  }).catch(({ stdout, stderr }) => {
    throw new Error(`The app could not be built:\n${stdout}\n${stderr}`);
  });
}

/** Writes the script that the pages of mini apps have to load themselves in a browser. */
export const writeMiniAppBridge = (folder: string): void =>
  writeFileSync(path.join(folder, 'mini-app-bridge.js'), BRIDGE_CLIENT_JS);

/** Keeps builds of the last 24 hours, because a running server may still read them. */
export function removeOldBuilds(folder: string) {
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    const build = path.join(folder, name);
    if (Date.now() - statSync(build).mtimeMs > DAY_MS) rmSync(build, { recursive: true });
  }
}

export function hashSources() {
  const hash = createHash('sha256');
  for (const file of SOURCES.flatMap((pattern) => globSync(pattern, { cwd: ROOT })).sort()) {
    const place = path.join(ROOT, file);
    if (statSync(place).isFile() && !FOR_TESTS.test(file))
      hash.update(file).update(readFileSync(place));
  }
  return hash.digest('hex').slice(0, 16);
}
