import { createReadStream, existsSync, statSync } from 'node:fs';
import path from 'node:path';
import { type Answer, type Call, json, type Service } from './http.ts';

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
  '.woff2': 'font/woff2',
};

/**
 * What every host of the app should send with it. Without Cross-Origin-Opener-Policy: it would
 * cut the sign-in window off from the page that opened it.
 */
export const SECURITY_HEADERS = {
  'content-security-policy': [
    "default-src 'self'",
    "script-src 'self' 'wasm-unsafe-eval'",
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' blob: data:",
    "media-src 'self' blob:",
    "connect-src 'self' ws: blob: data:",
    "frame-ancestors 'none'",
    "base-uri 'none'",
  ].join('; '),
  'referrer-policy': 'no-referrer',
  'x-content-type-options': 'nosniff',
};

/** Serves the exported app: its files, and index.html for every address of a screen. */
export function createWebApp(folder: string | undefined): Service {
  return async ({ method, path: asked }: Call): Promise<Answer> => {
    if (!folder || (method !== 'GET' && method !== 'HEAD'))
      return json(404, { message: 'Nothing is served here.' });
    const file = path.join(folder, path.normalize(`/${asked}`));
    const found = existsSync(file) && statSync(file).isFile();
    const served = found ? file : path.join(folder, 'index.html');
    // The names of the exported files change with their content.
    const isForever = found && /-[0-9a-f]{32}\./.test(file);
    return {
      status: 200,
      headers: {
        ...SECURITY_HEADERS,
        'content-type': TYPES[path.extname(served)] ?? 'application/octet-stream',
        'cache-control': isForever ? 'max-age=31536000, immutable' : 'no-cache',
      },
      body: createReadStream(served),
    };
  };
}
