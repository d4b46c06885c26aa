/*
 * Checks how a built web app is served and how its releases are prepared. The setup writes a tiny
 * app into a temporary folder and only then starts a backend on it, which the first two tests
 * query over HTTP. The others call the scripts for headers and downloads directly, and put any
 * packages they need into the same temporary folder, which is deleted at the end.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { checkRelease, lastRelease, writeDownloads } from '../scripts/downloads.ts';
import { headersFile } from '../scripts/webHeaders.ts';
import { ownBackend } from '../test/backend.ts';

const script = `_expo/entry-${'0'.repeat(32)}.js`;
const files = { 'index.html': 'page', [script]: 'code '.repeat(1000), 'assets/ring.wav': 'sound' };
const outside = mkdtempSync(path.join(tmpdir(), 'halu-web-'));
afterAll(() => rmSync(outside, { recursive: true }));
// This lies beside the web folder, so a path that led out of it would return this text instead of
// the page.
writeFileSync(path.join(outside, 'secret'), 'secret');
const webFolder = path.join(outside, 'web');
for (const [name, content] of Object.entries(files)) {
  mkdirSync(path.dirname(path.join(webFolder, name)), { recursive: true });
  writeFileSync(path.join(webFolder, name), content);
}
const backend = await ownBackend({ webFolder });

test('every path shows the app, but a missing file of the app returns 404', async () => {
  // The encoded slashes keep `fetch` from resolving the dots itself, so these paths reach the
  // backend as written.
  const answers = {
    '/': [200, 'page'],
    '/chat/1.5?draft=a': [200, 'page'],
    '/%2e%2e%2fsecret': [200, 'page'],
    '/..%5c..%2fsecret%00': [200, 'page'],
    [`/${script}`]: [200, files[script]],
    '/assets/ring.wav': [200, 'sound'],
    '/assets/missing.png': [404, expect.any(String)],
    '/_expo/old.js': [404, expect.any(String)],
  };
  for (const [address, expected] of Object.entries(answers)) {
    const answer = await fetch(backend.address + address);
    // The address is the message, so a failure shows which one it was.
    expect([answer.status, await answer.text()], address).toEqual(expected);
  }
});

test('the app is sent as by a real host: compressed, in parts and with its headers', async () => {
  const code = await fetch(`${backend.address}/${script}`, { method: 'HEAD' });
  expect(Object.fromEntries(code.headers)).toMatchObject({
    'content-type': 'text/javascript; charset=utf-8',
    'content-encoding': 'gzip',
    'cache-control': 'max-age=31536000, immutable',
  });
  // The script has 5000 bytes, so such a small length must be that of the compressed content.
  expect(Number(code.headers.get('content-length'))).toBeLessThan(100);
  const part = await fetch(`${backend.address}/assets/ring.wav`, {
    headers: { range: 'bytes=1-2' },
  });
  // Both ends of a range count, so bytes 1 to 2 of `sound` are `ou`.
  expect([part.status, await part.text()]).toEqual([206, 'ou']);
  const page = await fetch(`${backend.address}/chats`);
  expect(page.headers.get('cache-control')).toBe('no-cache');
  // The spaces on both sides make sure that the websocket address is a whole entry of the policy.
  expect(page.headers.get('content-security-policy')).toContain(
    ` ${backend.address.replace('http', 'ws')} `,
  );
});

test('the headers for a web host allow requests and websockets to the backend', () => {
  // The slash at the end of the given address must not appear in the policy.
  expect(headersFile('https://halu.example.com/')).toMatch(
    /^\/\*\n {2}content-security-policy: .*connect-src 'self' https:\/\/halu.example.com wss:\/\/halu.example.com /,
  );
});

test('a web-only build keeps the Android packages of the same version', async () => {
  const packages = ['app-release.apk', 'app-x86-release.apk'].map((name) => {
    writeFileSync(path.join(outside, name), name);
    return path.join(outside, name);
  });
  const [first, second] = ['first', 'second'].map((name) => path.join(outside, name)) as [
    string,
    string,
  ];
  const release = { version: '2.0.0', webUrl: 'https://halu.example.com' };
  await writeDownloads(first, { ...release, packages, notes: 'Faster' });
  // No packages are passed by hand: they come from what `lastRelease` finds in the first site.
  await writeDownloads(second, { ...release, ...lastRelease(first, '2.0.0') });
  const [before, after] = [first, second].map((site) =>
    readFileSync(path.join(site, 'downloads/halu-update.json'), 'utf8'),
  );
  expect(after).toBe(before);
  // Each package contains its own file name, which shows that the right one was copied.
  expect(readFileSync(path.join(second, 'downloads/Halu-2.0.0-x86.apk'), 'utf8')).toBe(
    'app-x86-release.apk',
  );
  // For another version, nothing is carried over.
  expect(lastRelease(first, '2.0.1')).toEqual({ packages: [] });
});

test('an Android package of another version is refused if Gradle recorded its version', () => {
  // A folder of its own, so that the metadata written below lies beside this package only.
  const folder = mkdtempSync(path.join(outside, 'release-'));
  const packages = [path.join(folder, 'app-release.apk')];
  writeFileSync(path.join(folder, 'app-release.apk'), 'package');
  // Returns a function, because `toThrow` has to make the call itself.
  const check = (version: string) => () =>
    checkRelease({ version, packages, webUrl: 'https://halu.example.com' });
  // Without Gradle's metadata there is no recorded version to compare, so any version passes.
  expect(check('2.0.1')).not.toThrow();

  const elements = [{ versionCode: 2000000, versionName: '2.0.0', outputFile: 'app-release.apk' }];
  writeFileSync(
    path.join(folder, 'output-metadata.json'),
    JSON.stringify({ version: 3, elements }),
  );
  expect(check('2.0.0')).not.toThrow();
  expect(check('2.0.1')).toThrow('app-release.apk is version 2.0.0, not 2.0.1.');
});
