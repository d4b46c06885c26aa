import { open, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { FOR_EVER, HASHED_FOLDERS, webHeaders } from '../scripts/webHeaders.ts';
import { fileAnswer } from './fileAnswer.ts';
import { json, type Service } from './http.ts';

const TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};
const COMPRESSIBLE = /\.(css|html|js|json|svg|ttf|wasm)$/;

/** Serves the exported app: its files, and index.html for every address of a screen. */
export function createWebApp(folder: string | undefined): Service {
  const compressed = new Map<string, Promise<Buffer>>();

  return async (call) => {
    const nothing = json(404, { message: 'Nothing is served here.' });
    if (!folder || !['GET', 'HEAD'].includes(call.method)) return nothing;
    // Read before the first await, because a closed socket no longer knows its port.
    const ownAddress = `http://localhost:${call.request.socket.localPort}`;
    const asked = path.join(folder, path.normalize(`/${call.path}`));
    const isFile = await stat(asked).then(
      (found) => found.isFile(),
      () => false,
    );
    const isHashed = HASHED_FOLDERS.some((name) => call.path.startsWith(`${name}/`));
    if (!isFile && isHashed) return nothing;

    const file = isFile ? asked : path.join(folder, 'index.html');
    const headers = {
      // The functions send the app to `ownAddress` for files.
      ...webHeaders([call.origin, ownAddress]),
      'content-type': TYPES[path.extname(file)] ?? 'application/octet-stream',
      'cache-control': isHashed ? FOR_EVER : 'no-cache',
    };
    if (!COMPRESSIBLE.test(file) || !/\bgzip\b/.test(String(call.headers['accept-encoding'])))
      return fileAnswer(call, await open(file), headers);
    // Compressed only once per file, because each export has its own folder and never changes.
    const body = compressed.get(file) ?? readFile(file).then(promisify(gzip));
    compressed.set(file, body);
    return { status: 200, headers: { ...headers, 'content-encoding': 'gzip' }, body: await body };
  };
}
