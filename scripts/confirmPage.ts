import { readFileSync } from 'node:fs';
import path from 'node:path';

const PAGE = path.resolve(import.meta.dirname, '../public/confirm/index.html');

/** The page that mailed links lead to. Its button opens them only at this backend. */
export function confirmPage(backend: string): string {
  const { origin } = new URL(backend);
  return readFileSync(PAGE, 'utf8').replace(' action="/', ` action="${origin}/`);
}
