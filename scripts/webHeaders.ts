const GOOGLE_DRIVE = 'https://www.googleapis.com';

/**
 * The headers that every host of the app sends. Cross-Origin-Opener-Policy is not among them,
 * because it would separate the sign-in window from the page that opened it.
 *
 * @param backends the addresses under which the app reaches its backend
 */
export function webHeaders(backends: string[]): Record<string, string> {
  const origins = [...new Set(backends.map((address) => new URL(address).origin))];
  const sockets = origins.map((origin) => origin.replace(/^http/, 'ws'));
  const policy = {
    'default-src': ["'self'"],
    'script-src': ["'self'", "'wasm-unsafe-eval'"],
    'worker-src': ["'self'", 'blob:'],
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", ...origins, 'blob:', 'data:'],
    'media-src': ["'self'", ...origins, 'blob:'],
    'connect-src': ["'self'", ...origins, ...sockets, GOOGLE_DRIVE, 'blob:', 'data:'],
    // The pages of mini apps.
    'frame-src': ['https:'],
    'frame-ancestors': ["'none'"],
    'base-uri': ["'none'"],
  };
  return {
    'content-security-policy': Object.entries(policy)
      .map(([name, sources]) => [name, ...sources].join(' '))
      .join('; '),
    'referrer-policy': 'no-referrer',
    'x-content-type-options': 'nosniff',
  };
}

/** In these folders, a file gets a new name when its content changes. */
export const HASHED_FOLDERS = ['_expo', 'assets'];
export const FOR_EVER = 'max-age=31536000, immutable';

/**
 * Returns these headers as the file `_headers`, which many static hosts read. It has no cache rule
 * for the other files, because hosts let browsers revalidate them by default, and a rule for all
 * files would also apply to the hashed ones.
 */
export function headersFile(backend: string): string {
  const lines = Object.entries(webHeaders([backend])).map(([name, value]) => `  ${name}: ${value}`);
  const hashed = HASHED_FOLDERS.flatMap((name) => [`/${name}/*`, `  cache-control: ${FOR_EVER}`]);
  return ['/*', ...lines, ...hashed, ''].join('\n');
}
